// `npm run test:webkit`: one journey in WebKit. It leaves screenshots to look at in .cache/webkit/.
import { installPackages, installPrograms, run } from './setup.mjs';

installPackages();
installPrograms({
  WebKitWebDriver: 'webkit2gtk-driver',
  'xvfb-run': 'xvfb',
  xauth: 'xauth',
  'dbus-launch': 'dbus-x11',
});
run('xvfb-run', ['-a', '-s', '-screen 0 1400x1000x24', 'npx', 'vitest', 'run', '--project', 'webkit']);
