/** What TC Notes uses of the prompter. It is fetched on first use. */
export { openPrompter } from './overlay/overlay';
export { prompterPane } from './pane';
export { fromLink } from './remote/screens';
