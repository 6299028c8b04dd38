/** Opens and closes the teleprompter over the app's page, and keeps it in step with its log and the linked device. */
import { byId, subscribe } from '../../core/store/database';
import type { TimecodeLog } from '../../core/store/model';
import { hidesData, locking, settleApp, uncovered } from '../../core/ui/cover';
import '../../core/ui/hooks';
import { rememberFocus, sheetOpen } from '../../core/ui/sheet';
import { onChange, send } from '../../tcnotes/link/connection';
import { handlePrompterKeys } from '../focus';
import { focusOf, showRunningTimecode, lastLine } from '../log';
import { P } from '../settings';
import type { Stage } from '../stage/stage';
import { endOwnTake } from '../takes';
import { isVoiceFollowOn } from '../voice/voice';
import './overlay.css';
import { keepFullScreen } from './screen';
import { prompterView } from './view';

interface OpenPrompter {
  logId: string;
  /** Runs a stage command. Takes and marks aren't stage commands. */
  cmd: Stage['cmd'];
  /** Tells the linked device how the stage stands. */
  report: () => void;
  close: () => void;
}

/** At most one prompter is open. */
let opened: OpenPrompter | null = null;

export const openedPrompter = (): OpenPrompter | null => opened;
export const prompterOpen = (): boolean => !!opened;

const HOW_TO_START = 'Tap the text or ▶ to start · hold a line to start from it, mark it or edit it';
const hasLines = (log: TimecodeLog | undefined): log is TimecodeLog => !!log?.script?.paras.length;

/**
 * Opens the prompter on a log. Does nothing if one is open, or if the log has no script.
 * @param options.from the script line to start at. By default, the one that it was last on.
 * @param options.controls whether the settings are out at first
 */
export function openPrompter(
  logId: string,
  { from = lastLine.get(logId), controls: withControls = true }: { from?: string; controls?: boolean } = {},
): void {
  const first = byId('logs', logId);
  if (opened || !hasLines(first)) return;
  const restoreFocus = rememberFocus();
  let imported = first.script?.imported;
  const view = prompterView({ logId, onState: tellRemote, close });
  const { root, stage, controls, tell } = view;

  function tellRemote(): void {
    if (hidesData()) send({ t: 'pr-closed', log: logId, why: 'locked' });
    else send({ t: 'pr-state', log: logId, s: { ...stage.state(), prefs: P } });
  }

  function onStore(): void {
    const log = byId('logs', logId);
    if (!hasLines(log)) return close();
    const { script } = log;
    stage.update({ script, focus: focusOf(log) });
    // An edited line keeps its import's time.
    if (script?.imported !== imported) {
      imported = script?.imported;
      stage.cmd('home');
      view.redrawPanel();
      tell(`Script loaded: ${script?.name || 'the script'}`);
    }
    view.draw();
  }

  /** Without a linked device that listens, the script follows the voice only if this device does. */
  function followOwnVoice(): void {
    if (stage.state().follow !== isVoiceFollowOn()) stage.cmd('follow', isVoiceFollowOn());
  }

  const ended = new AbortController();
  const { signal } = ended;
  /** Adds what has to stop when the prompter closes, even if it could not open completely. */
  const onClose = (stop: () => void): void => signal.addEventListener('abort', stop);

  function close(): void {
    if (!root.isConnected) return;
    stage.cmd('pause');
    endOwnTake(logId);
    send({ t: 'pr-closed', log: logId });
    ended.abort();
    view.stop();
    root.remove();
    opened = null;
    settleApp();
    restoreFocus();
  }

  window.huvoMenu?.close();
  window.huvoSearch?.close();
  document.body.append(root);
  opened = { logId, cmd: stage.cmd, report: tellRemote, close };
  settleApp();
  handlePrompterKeys({
    root,
    act: view.act,
    signal,
    onTab: view.showButtons,
    closeFront() {
      const wasOpen = controls.isOpen();
      controls.show(false);
      return wasOpen;
    },
  });
  onClose(keepFullScreen(() => stage.cmd('pause')));
  onClose(
    locking.on(() => {
      stage.cmd('pause');
      tellRemote();
    }),
  );
  onClose(uncovered.on(tellRemote));
  try {
    stage.load({ script: first.script, focus: focusOf(first), from });
  } catch (failure) {
    close();
    throw failure;
  }
  stage.attach();
  followOwnVoice();
  onClose(subscribe(onStore));
  onClose(onChange(({ status }) => status !== 'connected' && followOwnVoice()));
  onClose(showRunningTimecode(logId, view.showTimecode));
  view.draw();
  // A linked device may have opened it behind a sheet in which the user is typing.
  if (!sheetOpen()) root.focus({ preventScroll: true });
  if (withControls) controls.show(true);
  else tell(HOW_TO_START);
}
