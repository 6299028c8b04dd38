import { expect, test } from 'vitest';
import { blank, type CrewPerson } from '../../core/store/model';
import { cleanContact } from '../documents/contact';
import { buildContact, matchContact, ownCard } from './card-rules';

const ME = {
  ...blank().profile,
  name: 'Zoë Park',
  business: 'Park Films',
  phone: '07700 900123',
  email: 'hi@park.example',
};

test.each([
  [{ name: 'zoe  park', email: 'HI@park.example' }, true],
  [{ business: 'Park Films', email: 'hi@park.example' }, true],
  [{ name: 'A colleague', email: 'hi@park.example' }, false],
  [{ name: 'Zoë Park', email: 'other@park.example', phone: '07700 900123' }, false],
  [{ name: 'Zoë Park', phone: '(07700) 900-123' }, true],
  [{ name: 'Zoë Park', phone: '123' }, false],
  [{ name: 'Zoë Park' }, true],
  [{ phone: '07700 900123' }, false],
])('%o is my own card: %s', (card, own) => expect(ownCard(cleanContact(card), ME)).toBe(own));

const crew: CrewPerson[] = [
  { id: 'office', name: 'Office', email: 'ben@x.example', phone: '0131 496 0002' },
  { id: 'ben', name: 'Bén Cole', email: 'ben@x.example', phone: '0131 496 0002', rate: 300, notes: 'Vegan' },
  { id: 'cy', name: 'Renamed', phone: '0131 496 0003', shared: { by: 'Cy Dunn', at: 5 } },
  { id: 'ming', name: '李明', phone: '12' },
  { id: 'sunil', name: 'सुनील', shared: { by: 'सुनील', at: 5 } },
  { id: 'somsri', name: 'สมศรี' },
  { id: 'ahmad', name: 'أَحمد' },
  { id: 'jihun', name: '지훈' },
];

test.each([
  [{ name: 'BEN-COLE', email: 'Ben@x.example', phone: '999999' }, ['ben', 'email', true]],
  [{ name: 'Cy Dunn', email: 'new@x.example' }, ['cy', 'name', true]],
  [{ name: 'Cy Dunn', phone: '0131 496 9999' }, undefined],
  [{ name: 'Someone', email: 'ben@x.example' }, ['office', 'email', false]],
  [{ name: 'Ben Cole', phone: '01314960002' }, ['office', 'phone', false]],
  [{ name: '李明' }, ['ming', 'name', false]],
  [{ name: '王芳', phone: '12' }, undefined],
  [{ name: 'सुनील' }, ['sunil', 'name', true]],
  [{ name: 'सोनाली' }, undefined],
  [{ name: 'สมศรี' }, ['somsri', 'name', false]],
  [{ name: 'สมศรู' }, undefined],
  [{ name: 'أَحمد'.normalize('NFD') }, ['ahmad', 'name', false]],
  [{ name: 'أُحمد' }, undefined],
  [{ name: '지훈'.normalize('NFD') }, ['jihun', 'name', false]],
])('%o matches %o', (card, expected) => {
  const match = matchContact(cleanContact(card), { crew });
  expect(match && [match.person.id, match.by, match.sure]).toEqual(expected);
});

test('an update keeps what the card lacks, and writes its notes once', () => {
  const card = cleanContact({
    name: 'Ben Cole',
    email: 'ben@x.example',
    business: 'Boom Ltd',
    location: 'Leith',
  });
  const { person } = buildContact(card, { crew });
  const expected = { id: 'ben', name: 'Ben Cole', phone: '0131 496 0002', rate: 300 };
  expect(person).toMatchObject({ ...expected, notes: 'Vegan\nBusiness: Boom Ltd\nBased in: Leith' });
  expect(buildContact(card, { crew: [person] }).person.notes).toBe(person.notes);
});

test.each([
  [{ name: 'Ben Cole' }, undefined, undefined],
  [{ name: 'Ben Cole' }, 'update', 'ben'],
  [{ name: 'Cy Dunn' }, 'new', undefined],
  [{ name: 'Nobody' }, 'update', undefined],
] as const)('%o with the choice %s updates %s', (card, choice, id) =>
  expect(buildContact(cleanContact(card), { crew }, choice).existing?.id).toBe(id),
);
