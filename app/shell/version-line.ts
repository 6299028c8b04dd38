import { BUILD, VERSION } from '../core/version';

/** Returns the version for display. A "dev" build stamp is left out. */
export const versionLine = (version = VERSION, build = BUILD): string =>
  `Zarn ${version}${build === 'dev' ? '' : ` · build ${build}`}`;
