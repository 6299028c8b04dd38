import { expect, test } from 'vitest';
import { readScriptFile, scriptKind } from './script-file';

const WORD = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

test.each([
  ['Film.DOCX', '', 'docx'],
  ['Film', WORD, 'docx'],
  ['film.Pdf', '', 'pdf'],
  ['film', 'application/pdf', 'pdf'],
  ['film.fdx', 'application/pdf', 'fdx'],
  ['film.fountain', '', 'text'],
  ['notes.md', 'text/markdown', 'text'],
  ['docx', '', 'text'],
])('%s of type "%s" is %s', (name, type, kind) => {
  expect(scriptKind({ name, type })).toBe(kind);
});

test('picks the reader that matches the file type', async () => {
  const draft = '<FinalDraft><Content><Paragraph><Text>One</Text></Paragraph></Content></FinalDraft>';
  expect(await readScriptFile(new File([draft], 'a.fdx'))).toEqual([{ text: 'One', kind: 'para' }]);
  expect(await readScriptFile(new File(['\ufeffOne\r\n\r\nTwo'], 'a.fountain'))).toEqual([
    { text: 'One', heading: false },
    { text: 'Two', heading: false },
  ]);
  const utf16 = new Uint8Array([0xff, 0xfe, 0xc9, 0, 0x54, 0, 0xc9, 0]);
  expect(await readScriptFile(new File([utf16], 'a.txt'))).toEqual([{ text: 'ÉTÉ', heading: false }]);
  for (const other of [
    new Uint8Array([0xd0, 0xcf, 0x11, 0xe0, 0]),
    '{\\rtf1 One}',
    `e${'\u0301'.repeat(200_000)}`,
  ])
    await expect(readScriptFile(new File([other], 'a.doc'))).rejects.toThrow(
      'This is not a script that Zarn can read.',
    );
  await expect(readScriptFile(new File(['One'], 'a.docx'))).rejects.toThrow('Not a .docx file');
  await expect(readScriptFile(new File([new Uint8Array(20_000_001)], 'a.txt'))).rejects.toThrow(
    'This file is too big to be a script',
  );
});
