// `npm run test:webkit`: journeys in WebKit. They leave screenshots to look at in .cache/webkit/.
import { installPackages, installPrograms, run } from './setup.mjs';

installPackages();
installPrograms({
  WebKitWebDriver: 'webkit2gtk-driver',
  'xvfb-run': 'xvfb',
  xauth: 'xauth',
  'dbus-launch': 'dbus-x11',
});
// One file at a time: WebKit stops laying out a window that another one covers.
const vitest = ['npx', 'vitest', 'run', '--project', 'webkit', '--no-file-parallelism'];
run('xvfb-run', ['-a', '-s', '-screen 0 1400x1000x24', ...vitest]);
