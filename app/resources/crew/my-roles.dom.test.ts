import { beforeEach, expect, test } from 'vitest';
import { db, replace, upsert } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { forgetRole, myRoles, rememberRole } from './my-roles';

beforeEach(() => replace(blank()));

test('a typed role is kept once, as it was first written', () => {
  expect(rememberRole('  jib   assistant ')).toBe(true);
  expect(rememberRole('Jib Assistant')).toBe(false);
  expect(db.myRoles).toMatchObject([{ id: 'myrole:jib assistant', name: 'jib assistant' }]);
  expect(myRoles()).toEqual([{ name: 'jib assistant', kept: true, used: false }]);
});

test.each(['Gaffer', 'focus puller', '  '])('%j is not kept', role => {
  expect(rememberRole(role)).toBe(false);
  expect(db.myRoles).toEqual([]);
});

test('a forgotten role leaves a mark for the other devices, and can be typed again', () => {
  rememberRole('Jib assistant');
  forgetRole('JIB ASSISTANT');
  expect(myRoles()).toEqual([]);
  expect(db.deleted).toHaveProperty(['myrole:jib assistant']);
  expect(rememberRole('Jib assistant')).toBe(true);
});

test('a role kept under an older id is known and can be forgotten', () => {
  upsert('myRoles', { id: 'myrole:र ज', name: 'राजा' });
  expect(rememberRole('राजा')).toBe(false);
  forgetRole('राजा');
  expect(myRoles()).toEqual([]);
});
