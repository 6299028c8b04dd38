/*
 * Checks how the crew list is grouped, filtered and sorted, and how a filter is reset once nobody
 * matches it. All tests read the same small crew, whose roles differ in case, spacing and
 * department.
 */
import { expect, test } from 'vitest';
import type { CrewPerson } from '../../core/store/model';
import { crewShown, groupsIn, validFilter, rolesIn, type CrewFilter } from './groups';

const person = (name: string, role?: string): CrewPerson => ({ id: name, name, role });
const crew = [
  person('Sam'),
  person('Jo', 'Jib assistant'),
  person('Tom', 'gaffer'),
  person('Priya', 'Gaffer '),
  person('Ines', 'DOP'),
  person('Bea', 'DP'),
  person('Ada', 'DP'),
];

test('only groups and roles that someone has are offered', () => {
  expect(groupsIn(crew)).toEqual(['Camera', 'Lighting', 'My roles', 'No role']);
  // Tom's "gaffer" and Priya's "Gaffer " share one key. The later person's trimmed spelling
  // becomes the display name.
  expect(rolesIn(crew, 'Lighting')).toEqual([['gaffer', 'Gaffer']]);
  expect(rolesIn(crew, 'Camera')).toEqual([
    ['dop', 'DOP'],
    ['dp', 'DP'],
  ]);
  expect(rolesIn(crew, 'No role')).toEqual([]);
});

// The name only breaks ties between equal roles, as with Ada and Bea. Tom precedes Priya because
// "gaffer" and "Gaffer" still differ when sorted.
test.each<[CrewFilter, string[]]>([
  [{ role: '', only: '' }, ['Ines', 'Ada', 'Bea', 'Tom', 'Priya', 'Jo', 'Sam']],
  [{ role: 'Camera', only: '' }, ['Ines', 'Ada', 'Bea']],
  [{ role: 'Camera', only: 'dp' }, ['Ada', 'Bea']],
  [{ role: 'No role', only: '' }, ['Sam']],
])('%j lists people by department, role and name', (filter, names) => {
  expect(validFilter(crew, filter)).toEqual(filter);
  expect(crewShown(crew, filter).map(({ name }) => name)).toEqual(names);
});

// A missing group clears both parts, while a missing role leaves its group selected.
test.each<[CrewFilter, CrewFilter]>([
  [
    { role: 'Sound', only: 'boom operator' },
    { role: '', only: '' },
  ],
  [
    { role: 'Camera', only: 'gaffer' },
    { role: 'Camera', only: '' },
  ],
])('%j, which nobody has any more, becomes %j', (filter, held) => {
  expect(validFilter(crew, filter)).toEqual(held);
});
