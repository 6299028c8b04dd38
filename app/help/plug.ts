import { startSearch } from './search/ways-in';

export function start(): void {
  startSearch();
}
