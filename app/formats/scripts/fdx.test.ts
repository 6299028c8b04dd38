import { expect, test } from 'vitest';
import { fdxToLines } from './fdx';

const draft = (content: string) =>
  new Blob([
    `\ufeff<?xml version="1.0" encoding="UTF-8" standalone="no" ?>
<FinalDraft DocumentType="Script" Template="No" Version="5">
 <Content>${content}</Content>
 <TitlePage><Content><Paragraph Type="General"><Text>A title</Text></Paragraph></Content></TitlePage>
</FinalDraft>`,
  ]);
const paragraph = (type: string, text: string) =>
  `<Paragraph Type="${type}"><Text>${text}</Text></Paragraph>`;

test('reads a script with its kinds and emphasis', async () => {
  const lines = await fdxToLines(
    draft(`
  <Paragraph Number="1" Type="Scene Heading">
   <SceneProperties Length="2/8" Page="1" Title="Opening">
    <Summary><Paragraph Alignment="Left"><Text>What the index card says</Text></Paragraph></Summary>
    <SceneArcBeats><CharacterArcBeat Name="IDA"><Paragraph><Text>She gives in</Text></Paragraph></CharacterArcBeat></SceneArcBeats>
   </SceneProperties>
   <Text>INT. LIGHTHOUSE &amp; STAIRS - </Text><Text RevisionID="2">NIGHT</Text>
  </Paragraph>
  <Paragraph Type="Action">
   <ScriptNote ID="4"><Paragraph Type="Action"><Text>Ask about the stairs!</Text></Paragraph></ScriptNote>
   <Text> </Text><Text Style="Bold+Underline"> Steps</Text><Text Style="AllCaps">, then </Text><Text Style="Italic"></Text><Text Style="Underline+Bold+Italic">silence. </Text>
  </Paragraph>
  <Paragraph><DualDialogue>
   ${paragraph('Character', 'IDA')}${paragraph('Dialogue', 'Up.')}
   ${paragraph('Character', 'EMIL')}${paragraph('Parenthetical', '(low)')}${paragraph('Dialogue', 'Down.')}
  </DualDialogue></Paragraph>
  ${paragraph('Shot', 'ON THE LAMP')}${paragraph('Cast List', 'Ida, Emil')}${paragraph('Singing', 'La')}
  <Paragraph><Text>Loose</Text></Paragraph>${paragraph('Action', ' ')}
  ${paragraph('END OF ACT', 'End of one')}${paragraph('Transition', 'OUT')}`),
  );
  expect(lines).toEqual([
    { text: 'INT. LIGHTHOUSE & STAIRS - NIGHT', kind: 'heading' },
    {
      text: 'Steps, then silence.',
      kind: 'para',
      marks: [
        [0, 5, 'bu'],
        [12, 20, 'biu'],
      ],
    },
    { text: 'IDA', kind: 'character' },
    { text: 'Up.', kind: 'dialogue' },
    { text: 'EMIL', kind: 'character' },
    { text: '(low)', kind: 'paren' },
    { text: 'Down.', kind: 'dialogue' },
    { text: 'ON THE LAMP', kind: 'para', dir: true },
    { text: 'La', kind: 'para' },
    { text: 'Loose', kind: 'para' },
    { text: 'End of one', kind: 'heading' },
    { text: 'OUT', kind: 'transition' },
  ]);
});

test.each([
  ['This is not a Final Draft (.fdx) file', new Blob(['<Script><Content/></Script>'])],
  ['This is not a Final Draft (.fdx) file', new Blob(['<FinalDraft><Content></FinalDraft>'])],
  ['This is not a Final Draft (.fdx) file', new Blob(['INT. SEA'])],
  ['No script found in this Final Draft file', new Blob(['<FinalDraft/>'])],
  ['No script found in this Final Draft file', draft(paragraph('Cast List', 'Ida'))],
  ['This Final Draft file is too big to open', new Blob([new Uint8Array(30_000_001)])],
])('%s', async (message, file) => {
  await expect(fdxToLines(file)).rejects.toThrow(message);
});
