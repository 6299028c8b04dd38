/** The tutorial of the Field section. */
import { isApp } from '../../../core/native';
import { T } from '../tutorial';

/**
 * Chosen once, while the module loads, and fixed after that. It ends the Range sentence of the
 * card titled The tool, so either wording has to follow on from "Range measures" and carry no full
 * stop of its own.
 */
const MEASURES = isApp
  ? 'from the phone’s tilt'
  : 'through the camera on many Android phones, and from the tilt on any phone';

/**
 * The tool's text is a template literal that is filled in while this array is built, so MEASURES
 * has to be declared above it: a const read before its declaration throws. No card has a before
 * hook, so the selectors rely on what the page already shows.
 */
export const fieldSteps = [
  T(
    'Five tools',
    '☀ Sun has sunrise, sunset and golden hour, and ★ Polaris finds true north at night. 🌡 WB measures the colour of the light, 🔊 Noise how loud a place is, and 📏 Range distances and heights.',
    '.seg.tools',
  ),
  T(
    'Location',
    'Sun and Polaris need to know where you are. Tap Use GPS, or Enter to type coordinates. Settings → Field tool defaults has the same place.',
    '.loc-actions',
  ),
  T(
    'The tool',
    `Sun has the day’s times, Polaris its place in the sky, WB the light in kelvin and Noise the decibels. Range measures ${MEASURES}.`,
    '.tool-body',
  ),
  T(
    'Live readings',
    'The numbers at this moment. In Sun and Polaris, Aim with phone also guides you as you turn and tilt the phone.',
    '.readouts',
  ),
  T(
    'Accuracy',
    'Read this before you rely on the tool. A phone’s sensors give a good estimate, not an exact measurement.',
    '#page .warn',
  ),
];
