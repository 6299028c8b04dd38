// `npm test`: installs what the tests need and runs them all. Its last line counts them.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { installBrowser, installPackages, installPrograms, root, run } from './setup.mjs';

installPackages();
installPackages('desktop');
installBrowser();
installPrograms({
  qpdf: 'qpdf',
  pdftotext: 'poppler-utils',
  xmllint: 'libxml2-utils',
  rclone: 'rclone',
  radicale: 'radicale',
});

run('npx', ['tsc', '--noEmit']);
run('node', ['scripts/lint.mjs']);

const results = resolve(root, '.cache/tests.json');
rmSync(results, { force: true });
const projects = ['unit', 'dom', 'journeys'].flatMap(name => ['--project', name]);
const { status } = spawnSync(
  'npx',
  [
    'vitest',
    'run',
    ...projects,
    ...process.argv.slice(2),
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${results}`,
  ],
  { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' },
);

// Vitest failed to start, and has printed why.
if (!existsSync(results)) process.exit(status || 1);
/** @typedef {{ fullName: string, status: string, failureMessages: string[] }} Test */
/** @type {{ numPassedTests: number, numFailedTests: number, testResults: { status: string, assertionResults: Test[] }[] }} */
const report = JSON.parse(readFileSync(results, 'utf8'));
// A file that could not even be loaded has no tests to count, and is a failure all the same.
const broken = report.testResults.filter(
  file => file.status === 'failed' && !file.assertionResults.length,
).length;
// An error between tests belongs to none of them, and fails the run all the same.
const failed = report.numFailedTests + broken || (status === 0 ? 0 : 1);
for (const { fullName, status, failureMessages } of report.testResults.flatMap(file => file.assertionResults))
  if (status === 'passed' && failureMessages[0])
    console.log(
      `Passed at the second try: ${fullName}\n${failureMessages[0].split('\n').slice(0, 8).join('\n')}`,
    );
console.log(`${report.numPassedTests} passed, ${failed} failed`);
process.exitCode = failed ? 1 : 0;
