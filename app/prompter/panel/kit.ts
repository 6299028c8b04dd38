/** The controls that change the prompter's settings, on this screen or on a remote one. */
import { h, type Child } from '../../core/base/element';
import { joinWithDots } from '../../core/base/text';
import { button, choiceRow } from '../../core/ui/components';
import {
  LINE_COLOURS,
  LINE_DEF,
  LOOKS,
  MARKS,
  STRENGTHS,
  type PrompterSettings,
  type SettingKey,
} from '../settings';
import './kit.css';

export type ReadSettings = () => PrompterSettings;
/** Makes one change: the caller decides whose setting it is. */
export type ChangeSetting = (key: SettingKey, value: unknown) => void;

export interface SettingControls {
  /** A labelled choice between the values of one setting. */
  seg(
    label: string,
    key: SettingKey,
    options: readonly (readonly [string | number | boolean, string])[],
  ): HTMLElement;
  /** @param kind the row's class. Its buttons have the focus keys "kind:less" and "kind:more". */
  stepper(
    kind: string,
    label: string,
    value: string,
    ...buttons: [StepperButton, StepperButton]
  ): HTMLElement;
  /** The controls for the reading line's look. */
  lineLook(): HTMLElement[];
}
/** A stepper's button: its accessible name, and what it does. */
export type StepperButton = readonly [name: string, onclick: () => void];

export const ON_OFF = [
  [true, 'On'],
  [false, 'Off'],
] as const;

export function kit(get: ReadSettings, change: ChangeSetting): SettingControls {
  const seg: SettingControls['seg'] = (label, key, options) =>
    choiceRow(label, key, options, get()[key], value => change(key, value));
  return {
    seg,
    stepper: (kind, label, value, less, more) =>
      h(
        'div',
        { class: `pr-stepper ${kind}`, role: 'group', 'aria-label': label, 'data-repeats': true },
        h('span', { class: 'field-label', 'aria-hidden': true }, label),
        stepButton('−', `${kind}:less`, less),
        h('span', { class: 'pr-value' }, value),
        stepButton('+', `${kind}:more`, more),
      ),
    lineLook: () => [
      seg('Highlight bar', 'lineBar', ON_OFF),
      seg('Pointer', 'lineLook', LOOKS),
      seg('Colour', 'lineColour', LINE_COLOURS),
      seg('Strength', 'lineStrength', STRENGTHS),
      seg('Lock it in place', 'lineLock', [
        [false, 'Unlocked'],
        [true, 'Locked'],
      ]),
      button(
        'Reset the reading line',
        () => {
          for (const [key, value] of Object.entries(LINE_DEF)) change(key as SettingKey, value);
        },
        '',
        { 'data-fk': 'line:reset' },
      ),
    ],
  };
}

const stepButton = (mark: Child, key: string, [name, onclick]: StepperButton): HTMLElement =>
  button(mark, onclick, 'icon', { 'aria-label': name, 'data-fk': key });

/** Returns the label of a value in one of the settings' tables, in lower case. */
export const lowerCaseLabel = (
  table: readonly (readonly [string | number, string, ...unknown[]])[],
  value: string | number,
): string => table.find(([key]) => key === value)?.[1].toLowerCase() ?? '';

/** Sums up the reading line: "a third down · highlight bar · arrow · yellow". */
export const lineSum = ({ mark, lineBar, lineLook, lineColour, lineLock }: PrompterSettings): string =>
  joinWithDots(
    lowerCaseLabel(MARKS, mark) || `${Math.round(mark * 100)}% down`,
    lineBar ? 'highlight bar' : 'no highlight bar',
    lowerCaseLabel(LOOKS, lineLook),
    lowerCaseLabel(LINE_COLOURS, lineColour),
    lineLock && 'locked',
  );
