/** Reads PDF files back with programs that others wrote: qpdf and poppler, which `npm test` installs. */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';

/** Runs a program on a temporary copy of the file. `args` is given the copy's path. */
export function runOnPdf(bytes: Uint8Array, program: string, args: (file: string) => string[]): string {
  const folder = mkdtempSync(join(tmpdir(), 'zarn-pdf-'));
  const file = join(folder, 'document.pdf');
  writeFileSync(file, bytes);
  try {
    return execFileSync(program, args(file), { encoding: 'utf8', stdio: 'pipe' });
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT')
      throw new Error(`${program} is not installed: npm test installs it`, { cause: error });
    throw error;
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** Checks the file's structure, and returns the text of each page. */
export function pdfPages(bytes: Uint8Array): string[] {
  expect(runOnPdf(bytes, 'qpdf', file => ['--check', file])).toContain('No syntax or stream encoding errors');
  return runOnPdf(bytes, 'pdftotext', file => ['-layout', file, '-'])
    .split('\f')
    .slice(0, -1);
}
