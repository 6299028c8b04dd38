/** The list of this build's files, which `scripts/offline-worker.mjs` puts in front of the worker's code. */
export interface BuildManifest {
  /** The first 7 characters of the source revision, as in `core/version.ts`. */
  build: string;
  /** A hash of this list and the worker's code. Two builds of one revision can differ in their settings. */
  hash: string;
  /** Each file's path in the app's folder, and its SHA-256 as base64. */
  files: Record<string, string>;
  /** The same for large files that few people need. They are stored when they are first used. */
  firstUse: Record<string, string>;
}

declare const BUILD_FILES: BuildManifest;

export const { build: BUILD, hash: BUILD_HASH, files: SHELL, firstUse: FIRST_USE } = BUILD_FILES;
