/** The Settings panel for this device's field tool and forecast defaults. */
import { h } from '../core/base/element';
import { choiceRow } from '../core/ui/components';
import { numberSetting } from '../core/ui/number-setting';
import { selfDrawn } from '../core/ui/redraw';
import {
  calibration,
  cameraHeight,
  declination,
  lengthUnits,
  saveCalibration,
  saveCameraHeight,
  saveDeclination,
  saveLengthUnits,
  saveWeatherUnits,
  weatherUnits,
  type WeatherUnits,
} from './defaults';
import { lengthForInput, LENGTH_UNITS, metresIn } from './range';
import { locBar } from './tools/location-bar';
import './tools/tools.css';

/**
 * The values are what gets stored, and the texts serve both the choice buttons and the summary in
 * `defaultsState`.
 */
const WEATHER: [WeatherUnits, string][] = [
  ['c', '°C, km/h'],
  ['f', '°F, mph'],
];

/**
 * Builds the fields from the stored defaults, and builds them again when a choice of units
 * changes, since labels and figures depend on it.
 */
export const defaultsPanel = (): HTMLElement =>
  selfDrawn(h('div', { class: 'stack' }), draw => {
    // Read anew on each draw. The height's label, `read` and `save` share this one value, so a
    // figure is converted back with the same units it was shown in.
    const units = lengthUnits();
    return [
      h(
        'p',
        { class: 'muted' },
        'The sun, the pole star and the forecast go by this place, unless a venue has its own.',
      ),
      locBar(() => {}),
      h(
        'div',
        { class: 'fields' },
        choiceRow('Lengths', 'units', LENGTH_UNITS, units, picked => {
          // Must come before the redraw, which reads the units from storage. Until forecast units
          // are chosen, picking feet also moves that row to °F.
          saveLengthUnits(picked);
          draw();
        }),
        choiceRow('Forecast', 'wx-units', WEATHER, weatherUnits(), picked => {
          saveWeatherUnits(picked);
          draw();
        }),
        numberSetting({
          label: `Camera height (${units})`,
          hint: 'Above the ground, for the range finder.',
          min: 0.1,
          // Storage stays in metres: 2 m shows as 6.56 in feet, and saving multiplies by the
          // metres in one unit.
          read: () => lengthForInput(cameraHeight(), units),
          save: height => saveCameraHeight(height * metresIn(units)),
        }),
        numberSetting({
          label: 'Compass declination (°)',
          hint: 'How far a compass points east of true north here. West is negative.',
          min: -180,
          max: 180,
          read: declination,
          save: saveDeclination,
        }),
        numberSetting({
          label: 'Sound meter calibration (dB)',
          hint: 'Compare with a meter you trust once, and make up the difference.',
          step: 1,
          read: calibration,
          save: saveCalibration,
        }),
      ),
    ];
  });

/**
 * Finds the text for a stored value, or an empty string if no option has it.
 */
const words = <T>(options: readonly (readonly [T, string])[], chosen: T): string =>
  options.find(([value]) => value === chosen)?.[1] ?? '';

/**
 * Sums up both choices of units from storage at the time of the call. With nothing stored it gives
 * "Metres · °C, km/h".
 */
export const defaultsState = (): string =>
  `${words(LENGTH_UNITS, lengthUnits())} · ${words(WEATHER, weatherUnits())}`;
