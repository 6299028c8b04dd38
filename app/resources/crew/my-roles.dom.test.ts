/*
 * Checks storing, forgetting and re-adding custom roles against the real store, which is emptied
 * before each test so that no role carries over.
 */
import { beforeEach, expect, test } from 'vitest';
import { db, replace, upsert } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { forgetRole, myRoles, rememberRole } from './my-roles';

beforeEach(() => replace(blank()));

test('a typed role is stored once, with its first spelling', () => {
  expect(rememberRole('  jib   assistant ')).toBe(true);
  expect(rememberRole('Jib Assistant')).toBe(false);
  // The id comes from the folded name, so both spellings lead to the same record.
  expect(db.myRoles).toMatchObject([{ id: 'myrole:jib assistant', name: 'jib assistant' }]);
  expect(myRoles()).toEqual([{ name: 'jib assistant', kept: true, used: false }]);
});

// These are a catalogue name, another name for a listed role, and a text that is empty once
// tidied.
test.each(['Gaffer', 'focus puller', '  '])('%j is not stored', role => {
  expect(rememberRole(role)).toBe(false);
  expect(db.myRoles).toEqual([]);
});

test('a forgotten role leaves a deletion mark, and can be added again', () => {
  rememberRole('Jib assistant');
  forgetRole('JIB ASSISTANT');
  expect(myRoles()).toEqual([]);
  expect(db.deleted).toHaveProperty(['myrole:jib assistant']);
  expect(rememberRole('Jib assistant')).toBe(true);
});

test('a role stored under an older id format is recognised and can be forgotten', () => {
  // This id lacks the vowel signs that the name has. The role is still found because stored roles
  // are matched by their folded names.
  upsert('myRoles', { id: 'myrole:र ज', name: 'राजा' });
  expect(rememberRole('राजा')).toBe(false);
  forgetRole('राजा');
  expect(myRoles()).toEqual([]);
});
