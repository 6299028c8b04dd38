/*
 * Fails if the version in either package.json differs from VERSION, so all three must change
 * together.
 */
import { expect, test } from 'vitest';
import shell from '../../desktop/package.json' with { type: 'json' };
import app from '../../package.json' with { type: 'json' };
import { VERSION } from './version';

test('the packages carry the release number', () => {
  expect([app.version, shell.version]).toEqual([VERSION, VERSION]);
});
