import { expect, test } from 'vitest';
import { find } from '../../../test/dom';
import { h } from '../../core/base/element';
import { changeSetting, db, replace } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { profileStep } from './profile-step';

test('a profile that arrives while the card is shown loses only what was typed over', () => {
  replace(blank());
  const step = profileStep('You', '', [
    ['Full name', 'name'],
    ['Business name', 'business'],
  ]);
  const context = { refresh() {}, next() {}, stop() {}, index: 0 };
  document.body.replaceChildren(h('div', null, step.body?.(context)));
  // As a sync or another window does.
  changeSetting('profile', own => void Object.assign(own, { name: 'Mara', business: 'Voss Films' }));

  find<HTMLInputElement>('input').value = ' Mara Voss ';
  step.onNext?.();
  expect(db.profile).toMatchObject({ name: 'Mara Voss', business: 'Voss Films' });

  // Going back saves nothing, and loses nothing either.
  document.body.replaceChildren(h('div', null, step.body?.(context)));
  find<HTMLInputElement>('input').value = 'Mara V';
  document.body.replaceChildren(h('div', null, step.body?.(context)));
  expect([find<HTMLInputElement>('input').value, db.profile.name]).toEqual(['Mara V', 'Mara Voss']);
  find<HTMLInputElement>('input').value = 'Mara Voss';
  const { updatedAt } = db.profile;
  step.onNext?.();
  expect(db.profile.updatedAt).toBe(updatedAt);
});
