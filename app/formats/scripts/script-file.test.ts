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

test('reads each kind by its own reader', async () => {
  const draft = '<FinalDraft><Content><Paragraph><Text>One</Text></Paragraph></Content></FinalDraft>';
  expect(await readScriptFile(new File([draft], 'a.fdx'))).toEqual([{ text: 'One', kind: 'para' }]);
  expect(await readScriptFile(new File(['\ufeffOne\r\n\r\nTwo'], 'a.fountain'))).toEqual([
    { text: 'One', heading: false },
    { text: 'Two', heading: false },
  ]);
  await expect(readScriptFile(new File(['One'], 'a.docx'))).rejects.toThrow('Not a .docx file');
  await expect(readScriptFile(new File([new Uint8Array(20_000_001)], 'a.txt'))).rejects.toThrow(
    'This file is too big to be a script',
  );
});
