/** The settings of electron-builder, which makes the installers. Paths are relative to desktop/. */
import { UPDATE_FEED } from '../../app/core/settings';

interface Build {
  platform: NodeJS.Platform;
  /** The subject name of the Windows code-signing certificate. */
  publisher?: string;
  feed?: string;
}

export function installerConfig({ platform, publisher, feed = UPDATE_FEED }: Build) {
  if (!feed.startsWith('https://'))
    throw new Error(
      `UPDATE_FEED must be an https address, because installed copies run what it serves: ${feed}`,
    );
  if (platform === 'win32' && !publisher)
    throw new Error(
      'Set WINDOWS_PUBLISHER to the subject name of the code-signing certificate. Without it, installed copies would not check who signed an update.',
    );
  return {
    appId: 'app.zarn.desktop',
    directories: { output: 'out' },
    files: ['dist/**'],
    // The local server streams these files, so they stay outside the archive.
    asarUnpack: ['dist/app/**'],
    npmRebuild: false,
    icon: '../app/public/icons/icon-512.png',
    publish: { provider: 'generic', url: feed },
    // The download page links to these names, so they carry no version.
    mac: {
      category: 'public.app-category.productivity',
      target: [
        // The updater needs the zip file.
        { target: 'dmg', arch: 'universal' },
        { target: 'zip', arch: 'universal' },
      ],
      artifactName: 'Zarn.${ext}',
      hardenedRuntime: true,
      entitlements: 'installers/entitlements.plist',
      entitlementsInherit: 'installers/entitlements.plist',
      // macOS ends an app that asks for a device without a reason.
      extendInfo: {
        NSCameraUsageDescription: 'Zarn scans QR codes and a camera’s timecode display.',
        NSMicrophoneUsageDescription: 'Zarn measures noise, and the prompter can follow your voice.',
        NSLocationUsageDescription: 'Zarn shows the sun and the forecast for where you are.',
      },
    },
    win: {
      target: [{ target: 'nsis', arch: 'x64' }],
      artifactName: 'Zarn-Setup.${ext}',
      forceCodeSigning: true,
      signtoolOptions: { publisherName: publisher },
    },
    linux: {
      category: 'Office',
      target: [{ target: 'AppImage', arch: 'x64' }],
      artifactName: 'Zarn.${ext}',
    },
  };
}
