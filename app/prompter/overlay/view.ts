/** What the prompter over the app's page shows, and how its buttons, controls and hints answer the stage. */
import { h } from '../../core/base/element';
import { count, joinWithDots } from '../../core/base/text';
import { byId } from '../../core/store/database';
import '../../core/ui/hooks';
import { importScript } from '../../tcnotes/script/open';
import { openTake } from '../../tcnotes/takes';
import { prompterActions } from '../actions';
import { prompterBars } from '../bars';
import { giveBackFocus, giveBackFocusAfterClicks } from '../focus';
import { hintBox } from '../hint';
import type { RunPrompterAction } from '../keys';
import { lastLine } from '../log';
import { settingsPanel } from '../panel/settings-panel';
import { quote } from '../script-lines';
import { P } from '../settings';
import { makeStage, runState, type Stage, type StageState } from '../stage/stage';
import { hideWhileRunning } from '../auto-hide';
import { voiceSwitch } from '../voice/switch';
import { voiceSupported } from '../voice/voice';
import { controlsDrawer, type ControlsDrawer } from './drawer';
import { lineMenu, readingLineMenu } from './menus';

interface ViewHost {
  logId: string;
  /** Called after the view has followed a new state of the stage. */
  onState: () => void;
  /**
   * Asks the host to close the prompter. The view doesn't take itself off the page.
   */
  close: () => void;
}

/**
 * What openPrompter works with. The host puts root on the page, loads and attaches the stage, and
 * calls stop() at the end.
 */
export interface PrompterView {
  root: HTMLElement;
  stage: Stage;
  controls: ControlsDrawer;
  act: RunPrompterAction;
  /** Shows a sentence for a moment. */
  tell(sentence: string): void;
  /** Shows the log's takes and the state of the stage. */
  draw(): void;
  /** Renders the settings again, after the script was replaced. */
  redrawPanel(): void;
  /**
   * Brings back buttons that were hidden while the script ran. The host calls it on Tab, so that
   * the focus doesn't go to something unseen.
   */
  showButtons(): void;
  showTimecode(timecode: string): void;
  /**
   * Ends the parts of the view but leaves root where it is; the host removes it.
   */
  stop(): void;
}

const PANEL_HINT =
  'Each change shows on the script behind. ▶ Play or ● Roll puts these away; ⚙ brings them back.';

/**
 * Builds the parts and wires them to each other. Many callbacks name constants that are declared
 * further down, such as root, controls and bar. This works only as long as none of them runs
 * before the function has returned, so the stage must not report a state while it is being built;
 * openPrompter loads the script afterwards.
 */
export function prompterView({ logId, onState, close }: ViewHost): PrompterView {
  let last: StageState | undefined;

  const { el: hintEl, tell } = hintBox();
  const stage = makeStage({
    onState: followStage,
    onHold: showLineMenu,
    onLine: what =>
      what === 'menu'
        ? showReadingLineMenu()
        : tell('The reading line is locked: tap its arrow to unlock it'),
  });
  const voice = voiceSwitch({
    lines: stage.lines,
    drive: stage.cmd,
    // The script must not run on while the user is being asked about the voice.
    onAsk: () => stage.cmd('pause'),
    onSwitch(on) {
      giveBackFocus(root);
      tell(
        on
          ? '🎙 Voice-follow: the script follows the talent as they read'
          : 'Voice-follow off: the script runs at its speed',
      );
    },
    onFailure(sentence) {
      // The bars are painted again first, so that they stop saying “listening” if the voice has
      // failed.
      draw();
      tell(sentence);
    },
  });
  // Remembers the line as well as going to it, so that the log's next opening starts there.
  const goto = (line: string): void => {
    stage.cmd('goto', line);
    lastLine.set(logId, line);
  };
  const panel = settingsPanel(
    logId,
    () => {
      // The stage takes over the changed settings before draw(), which paints the bars from the
      // stage's state.
      stage.refresh();
      draw();
    },
    {
      goto,
      // Looks the log up when pressed, since its script may have changed after the panel was made.
      replace: () => void importScript(byId('logs', logId) ?? null, null, { view: 'prompter' }),
      hint: PANEL_HINT,
    },
  );
  const { act, rating } = prompterActions({
    logId,
    lines: stage.lines,
    current: stage.current,
    atEnd: () => stage.state().end,
    drive: stage.cmd,
    draw,
    onMark: text => tell(`Marked: “${quote(text)}”`),
    setVoice: voice.turn,
    close,
  });
  // May be undefined, and then the bars get no help action.
  const help = window.huvoHelp;
  const { top, bottom, corner, settingsButton, ...bar } = prompterBars({
    act,
    toggleControls: () => controls.show(!controls.isOpen()),
    help:
      help &&
      (() => {
        stage.cmd('pause');
        help();
      }),
    voice: voiceSupported(),
    labels: {
      close: 'Close the prompter',
      help: 'Tutorial for the prompter',
      settings: 'Prompter controls',
      settingsTip: 'Controls',
      voice: 'Voice-follow',
    },
  });
  const root = h('div', {
    class: 'prompter',
    role: 'dialog',
    'aria-modal': true,
    'aria-label': 'Teleprompter',
    tabIndex: -1,
    'data-state': 'paused',
  });
  const buttons = hideWhileRunning(root, corner);
  const controls = controlsDrawer({
    root,
    stage: stage.el,
    top,
    bottom,
    toggle: settingsButton,
    panel,
    // Open controls and a running script exclude each other: opening them pauses the script here,
    // and followStage puts them away once it plays or counts down.
    onOpen() {
      stage.cmd('pause');
      buttons.show();
    },
  });
  // This order is also the order in which Tab goes through the parts.
  root.append(stage.el, controls.el, top, bottom, corner, rating, hintEl);

  giveBackFocusAfterClicks(root);

  // The line under the title says “take 4 rolling” during a take, or “3 takes” between takes. A
  // log without takes gives false there, which is left out. Nothing is painted once the log has
  // been deleted.
  function draw(): void {
    const log = byId('logs', logId);
    if (!log) return;
    const take = openTake(logId);
    const takes = log.take ?? 0;
    stage.setRec(!!take);
    bar.paint({
      ...stage.state(),
      title: log.script?.name || log.title || '',
      about: joinWithDots(
        take ? `take ${take.number} rolling` : takes > 0 && count(takes, 'take'),
        voice.listening() && 'listening',
      ),
      take,
      voice: P.voice,
    });
  }

  function followStage(state: StageState): void {
    const before = last;
    // Stored before the calls below, because one that drives the stage can lead back into this
    // function, which must then compare with the newest state.
    last = state;
    voice.check(state);
    if (state.playing || state.counting) controls.show(false);
    else if (controls.isOpen()) {
      // Draws the panel again only for a new speed or size, the two values that keys and buttons
      // change behind it. At the first report there is no earlier state, so the speed counts as
      // new.
      if (state.wpm !== before?.wpm || state.size !== before.size) panel.redraw();
      controls.fitStage();
    }
    root.dataset.state = runState(state);
    buttons.follow(state);
    // Said only when a running script stops at its end, not when the user jumps there while it is
    // paused.
    if (before?.playing && !state.playing && state.end) tell('The end of the script');
    if (state.line) lastLine.set(logId, state.line);
    draw();
    // Comes last, so that the host reports a state that the bars and the remembered line already
    // show.
    onState();
  }

  function showReadingLineMenu(): void {
    stage.cmd('pause');
    readingLineMenu(() => {
      stage.refresh();
      // The open controls would otherwise keep showing the settings as they were before the menu
      // changed them.
      if (controls.isOpen()) panel.redraw();
    });
  }

  function showLineMenu(id: string): void {
    stage.cmd('pause');
    // The line may have been removed from the script while it was held. The script is then paused,
    // but no menu opens.
    const line = stage.lines().find(one => one.id === id);
    if (!line) return;
    // Only moves to the line. The script stays paused until the user plays or rolls.
    lineMenu(logId, line, () => {
      stage.cmd('goto', id);
      tell('The next take starts here');
    });
  }

  return {
    root,
    stage,
    controls,
    act,
    tell,
    draw,
    redrawPanel: panel.redraw,
    showButtons: buttons.show,
    showTimecode: bar.showTimecode,
    stop() {
      buttons.stop();
      controls.stop();
      voice.stop();
      stage.destroy();
    },
  };
}
