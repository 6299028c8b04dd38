import { BUILD, VERSION } from '../core/version';

/** The version as people tell it in a report. A build that never was deployed has no stamp worth telling. */
export const versionLine = (version = VERSION, build = BUILD): string =>
  `Zarn ${version}${build === 'dev' ? '' : ` · build ${build}`}`;
