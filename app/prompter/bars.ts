/** The buttons of the prompter and of its remote. They are built once; painting changes only their texts and marks. */
import { h, setTextIfChanged } from '../core/base/element';
import { button, iconButton } from '../core/ui/components';
import { normaliseTaps } from '../core/ui/tap-guard';
import type { OpenTake } from '../tcnotes/takes';
import './bars.css';
import type { RunPrompterAction } from './keys';
import type { StageState } from './stage/stage';

export interface PrompterBarState extends StageState {
  title: string;
  /** Shown after the title. */
  about: string;
  take: OpenTake | null;
  /** This device's voice setting. */
  voice: boolean;
}

export interface PrompterBars {
  top: HTMLElement;
  bottom: HTMLElement;
  /** Changes the speed while the other buttons are away. */
  corner: HTMLElement;
  settingsButton: HTMLButtonElement;
  paint(state: PrompterBarState): void;
  showTimecode(timecode: string): void;
}

interface BarActions {
  act: RunPrompterAction;
  toggleControls: () => void;
  /** Opens the tutorial, if there is one. */
  help: (() => void) | undefined;
  /** Whether voice-follow is offered here. */
  voice: boolean;
  labels: Readonly<Record<'close' | 'help' | 'settings' | 'settingsTip' | 'voice', string>>;
}

/** How long the speed buttons stay clearly visible after a press. */
const CORNER_MS = 1500;

export function prompterBars({ act, toggleControls, help, voice, labels }: BarActions): PrompterBars {
  const title = h('b', null);
  const more = h('span', null);
  const timecode = h('span', { class: 'pr-tc' });
  const settingsButton = iconButton('⚙', labels.settings, toggleControls, {
    title: labels.settingsTip,
    class: 'btn ghost icon pr-settings',
  });
  const rollButton = button('● Roll', () => act('roll'), 'pr-roll');
  const playButton = button('▶ Play', () => act('toggle'), 'primary pr-play');
  const flagButton = iconButton('⚑', 'Mark the line being read', () => act('flag'), {
    title: 'Mark this line',
    class: 'btn ghost icon pr-flag',
  });
  // A double tap on Roll would cut the take at once.
  for (const once of [rollButton, playButton, flagButton]) normaliseTaps(once);
  const voiceButton = iconButton('🎙', labels.voice, () => act('voice'), {
    title: 'Voice-follow: the script follows the talent’s voice',
    class: 'btn ghost icon pr-voice',
  });
  const [speed, cornerSpeed] = [h('span', null), h('span', null)];

  const step = (mark: string, label: string, onclick: () => void, name = ''): HTMLElement =>
    iconButton(mark, label, onclick, { class: `btn ghost icon ${name}`.trim(), 'data-repeats': true });
  const speedButtons = (shown: HTMLElement): HTMLElement[] => [
    step('−', 'Slower', () => act('wpm', -5)),
    shown,
    step('+', 'Faster', () => act('wpm', 5)),
  ];
  const group = (name: string, label: string, content: HTMLElement[]): HTMLElement =>
    h('div', { class: name, role: 'group', 'aria-label': label }, content);

  const corner = group('pr-corner', 'Speed while it runs', speedButtons(cornerSpeed));
  let fading = 0;
  corner.addEventListener('click', () => {
    corner.classList.add('used');
    clearTimeout(fading);
    fading = window.setTimeout(() => corner.classList.remove('used'), CORNER_MS);
  });

  return {
    settingsButton,
    corner,
    top: h(
      'div',
      { class: 'pr-top' },
      iconButton('✕', labels.close, () => act('close'), { class: 'btn ghost icon pr-close' }),
      h('p', { class: 'pr-title' }, title, more),
      timecode,
      help &&
        iconButton('?', labels.help, help, {
          title: 'Tutorial',
          class: 'btn ghost icon pr-help',
        }),
      settingsButton,
    ),
    bottom: h(
      'div',
      { class: 'pr-bottom' },
      h(
        'div',
        null,
        rollButton,
        step('▲', 'Back a line', () => act('step', -1), 'pr-prev'),
        playButton,
        step('▼', 'On a line', () => act('step', 1), 'pr-next'),
        flagButton,
      ),
      h(
        'div',
        null,
        voice && voiceButton,
        group('pr-speed', 'Speed', speedButtons(speed)),
        group('pr-size', 'Text size', [
          step('A−', 'Smaller text', () => act('size', -1)),
          step('A+', 'Bigger text', () => act('size', 1)),
        ]),
      ),
    ),
    paint(state) {
      const { take, wpm, about } = state;
      setTextIfChanged(rollButton, take ? '■ Cut' : '● Roll');
      rollButton.ariaLabel = take ? `Cut take ${take.number}` : 'Roll: start a take';
      rollButton.classList.toggle('cut', !!take);
      setTextIfChanged(playButton, state.playing || state.counting ? '❚❚ Pause' : '▶ Play');
      setTextIfChanged(title, state.title);
      setTextIfChanged(more, about && ` · ${about}`);
      setTextIfChanged(speed, state.follow ? '🎙 voice' : `${wpm} wpm`);
      setTextIfChanged(cornerSpeed, `${wpm} wpm`);
      corner.hidden = state.follow;
      voiceButton.ariaPressed = String(state.voice);
    },
    showTimecode: text => setTextIfChanged(timecode, text),
  };
}
