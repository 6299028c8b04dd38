// `npm start`: installs, builds and serves the app, and prints its address.
import { installPackages, root, run } from './setup.mjs';

installPackages();
run('npx', ['vite', 'build', '--logLevel', 'warn']);

const { preview } = await import('vite');
// Use a fixed port, because the browser stores the user's data per origin.
const port = Number(process.env.PORT) || 4173;
try {
  await preview({ root, configFile: `${root}/vite.config.ts`, preview: { port, strictPort: true } });
  console.log(`\nZarn is running at http://localhost:${port}/ (Ctrl+C stops it)`);
} catch (failure) {
  console.error(failure instanceof Error ? failure.message : failure);
  console.error(`Is Zarn running already? To serve it at another port: PORT=4174 npm start`);
  process.exit(1);
}
