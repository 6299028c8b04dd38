/** The sheet that adds a script to a log, or replaces the log's script. */
import { h, nodes, type Child } from '../../core/base/element';
import { count, reason } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { Script, TimecodeLog } from '../../core/store/model';
import { block, rowButton, rowNote } from '../../core/ui/block';
import { button } from '../../core/ui/components';
import { fetchOnce } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import { googleDocsReady } from '../../cloudsync/google/docs-ready';
import { preloadSignIn } from '../../cloudsync/google/preload';
import { buildScript, SAMPLE_SCRIPT, textToLines, type ScriptLine } from '../../formats/scripts/script';
import { readScriptFile, SCRIPT_ACCEPT } from '../../formats/scripts/script-file';
import { onFileDrop } from '../file-drop';
import { newLogFor } from '../new-log';
import { showView, type LogView } from '../state';
import { setScript } from './changes';
import { copyOfScript, recentScripts } from './recent';

/** How many lines the preview shows. */
const PREVIEWED = 4;

/** The name of a script that was pasted. */
const PASTED = 'Pasted script';

const FROM_GOOGLE =
  'Choose the Doc in Google’s picker (you sign in to Google the first time), or select all, copy, and paste it here:';
const WITHOUT_GOOGLE =
  'Google doesn’t let an app read a Doc directly, so either download it as Word (above), share it to Zarn from the Docs app on your phone (⋮ → Share & export → Send a copy → Word), or select all, copy, and paste it here:';
const NO_CLIPBOARD =
  'Nothing to paste, or this browser does not let Zarn read the clipboard. Paste into the box instead.';

const loadPicker = fetchOnce(() =>
  import('../../cloudsync/google/doc-picker').catch(() => {
    throw new Error('Google’s file picker could not be loaded. Check the connection and try again.');
  }),
);

/** The calls that reach Google, for tests to replace. */
export const google = {
  /** Browsers block Google's window if it opens long after the tap, so this loads what it needs. */
  prepare(): void {
    preloadSignIn();
    loadPicker().catch(() => {});
  },
  pickDoc: async () => (await loadPicker()).pickGoogleDoc(),
};

/**
 * @param log without one, the script gets a log of its own
 * @param file is read at once
 * @param options.view the view that the log then shows
 */
export function openImport(
  log: TimecodeLog | null,
  file?: File | null,
  { view = 'script' }: { view?: LogView } = {},
): void {
  const replaces = !!log?.script;
  let chosen: Script | null = null;
  /** Counts the sources that were tried. A slow one is ignored once another was tried, or the sheet was closed. */
  let latest = 0;

  const preview = h('div', { class: 'import-preview stack', role: 'status' });
  const useButton = button(replaces ? 'Replace script' : 'Use this script', use, 'primary', {
    disabled: true,
  });

  function choose(script: Script | null, words: Child): void {
    latest++;
    chosen = script;
    useButton.disabled = !script;
    preview.replaceChildren(...nodes(words));
  }
  function show(script: Script | null, ...words: Child[]): void {
    choose(script, words);
    preview.scrollIntoView({ block: 'nearest' });
  }
  const warn = (message: string): void => show(null, h('p', { class: 'warn' }, message));
  const offer = (script: Script): void => show(script, previewOf(script));
  const offerLines = (name: string, lines: ScriptLine[], none: string): void =>
    lines.length ? offer(buildScript(name, lines)) : warn(none);

  /** Shows a message while a source is slow, and what became of it unless it has been overtaken. */
  async function read<T>(waiting: string, source: () => Promise<T>, then: (found: T) => void): Promise<void> {
    show(null, waiting);
    const attempt = latest;
    try {
      const found = await source();
      if (attempt === latest) then(found);
    } catch (failure) {
      if (attempt !== latest) return;
      // The user closed Google's sign-in.
      if ((failure as Error).name === 'AbortError') show(null);
      else warn(reason(failure));
    }
  }
  const readFile = (found: File): Promise<void> =>
    read(
      /\.pdf$/i.test(found.name) ? 'Reading the PDF…' : 'Reading…',
      () => readScriptFile(found),
      lines =>
        offerLines(found.name.replace(/\.[^.]*$/, '') || 'Script', lines, 'No text found in that file'),
    );
  const chooseGoogleDoc = (): Promise<void> =>
    read(
      'Opening Google Drive…',
      () => google.pickDoc(),
      doc => (doc ? void readFile(doc) : show(null)),
    );
  const pasteClipboard = (): Promise<void> =>
    read(
      'Reading…',
      () => navigator.clipboard.readText().catch(() => ''),
      text => {
        if (text.trim()) pasteBox.value = text;
        offerText(text, NO_CLIPBOARD);
      },
    );

  const chooser = h('input', {
    type: 'file',
    accept: SCRIPT_ACCEPT,
    'aria-label': 'Script file',
    hidden: true,
    onchange: () => {
      const found = chooser.files?.[0];
      // Reset the input, so that choosing the same file again fires another change event.
      chooser.value = '';
      if (found) void readFile(found);
    },
  });
  const pasteBox = h('textarea', {
    rows: 5,
    placeholder: 'Paste the script text here',
    'aria-label': 'Pasted script text',
    oninput: () => {
      const lines = textToLines(pasteBox.value);
      const script = lines.length ? buildScript(PASTED, lines) : null;
      // Don't scroll the box away from under the typing.
      choose(script, script && previewOf(script));
    },
  });
  const offerText = (text: string, none: string): void => offerLines(PASTED, textToLines(text), none);

  function use(): void {
    const script = chosen;
    if (!script) return;
    close();
    if (log) {
      if (!setScript(log.id, script)) return;
      showView(view);
    } else newLogFor(script);
    toast(`Script loaded: ${count(script.paras.length, 'line')}`);
  }

  const recent = recentScripts(db.logs, log?.id);
  const fromGoogle = googleDocsReady();
  if (fromGoogle) google.prepare();

  const sources = h(
    'div',
    { class: 'stack' },
    !log &&
      h(
        'p',
        null,
        'Zarn makes a log for the script, so every take you roll on the prompter is logged. Sync the log to the camera later and the takes carry its timecode.',
      ),
    recent.length > 0 &&
      block(
        { title: 'A script you have used', level: 3, class: 'imp-recent' },
        rowNote('A copy from another log, with any changes made to it there.'),
        recent.map(({ id, title, script }) =>
          rowButton(
            `script:${id}`,
            () => offer(copyOfScript(script)),
            `${script.name || 'Script'} · ${title}`,
          ),
        ),
      ),
    block(
      { title: 'A script file', level: 3, class: 'imp-word' },
      h(
        'div',
        { class: 'stack' },
        h(
          'p',
          null,
          'Word (.docx, from Word, Pages or a Google Doc downloaded as Word), PDF, Final Draft (.fdx), Fountain or plain text. A script set out in VIDEO and AUDIO columns is read that way: the audio column is what is read. On a computer you can also drop the file here.',
        ),
        button('📄 Choose file…', () => chooser.click()),
        chooser,
      ),
    ),
    block(
      { title: 'Google Docs', level: 3, class: 'imp-gdocs' },
      h(
        'div',
        { class: 'stack' },
        fromGoogle && button('📄 Choose from Google Docs', chooseGoogleDoc),
        h('p', null, fromGoogle ? FROM_GOOGLE : WITHOUT_GOOGLE),
        pasteBox,
        h(
          'div',
          { class: 'actions' },
          button('Use pasted text', () => offerText(pasteBox.value, 'Nothing pasted yet')),
          // Missing on plain http, and in some browsers.
          'readText' in (navigator.clipboard ?? {}) && button('📋 Paste from the clipboard', pasteClipboard),
        ),
      ),
    ),
    button(
      'Try a sample script',
      () => offerLines('Sample script', textToLines(SAMPLE_SCRIPT), ''),
      'tc-sample',
    ),
    preview,
    replaces &&
      h(
        'p',
        { class: 'hint' },
        'Replacing the script keeps your notes and their quoted lines, but they are no longer pinned to a line.',
      ),
  );
  const { el, close } = sheet(replaces ? 'Replace script' : 'Add script', [sources, sheetFoot(useButton)], {
    dismissOnBackdrop: false,
    onClose: () => {
      latest++;
    },
  });
  onFileDrop(el, found => void readFile(found));
  if (file) void readFile(file);
}

const previewOf = ({ name, paras }: Script): HTMLElement =>
  h(
    'div',
    null,
    h('p', null, h('b', null, name), ` — ${count(paras.length, 'line')}`),
    paras.slice(0, PREVIEWED).map(({ text }) => h('p', { class: 'muted small' }, text)),
    paras.length > PREVIEWED && h('p', { class: 'muted small' }, '…'),
  );
