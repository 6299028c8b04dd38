/** What the field tools and the forecast remember on this device. Settings changes it too. */
import type { Key } from '../core/keys';
import { lsGet, lsJson, lsSet } from '../core/store/device';
import type { Geo } from '../core/store/model';
import { hasGeo } from '../core/ui/map';
import type { LengthUnits } from './range';

/** °C and km/h, or °F and mph. */
export type WeatherUnits = 'c' | 'f';

const storedNumber = (key: Key): number => Number(lsGet(key)) || 0;
const storeNumber = (key: Key, value: number): void => void lsSet(key, String(value));

/** Where the sun, the pole star and the forecast are reckoned for, unless a venue says better. */
export function savedPlace(): Geo | null {
  const place = lsJson('huvo-loc') as Geo | null;
  return hasGeo(place) ? { lat: Number(place.lat), lon: Number(place.lon) } : null;
}
export const savePlace = ({ lat, lon }: Geo): void => void lsSet('huvo-loc', JSON.stringify({ lat, lon }));

export const lengthUnits = (): LengthUnits => (lsGet('huvo-units') === 'ft' ? 'ft' : 'm');
export const saveLengthUnits = (units: LengthUnits): void => void lsSet('huvo-units', units);

/** As chosen; until then they follow the units of length. */
export function weatherUnits(): WeatherUnits {
  const chosen = lsGet('huvo-wx-units');
  if (chosen === 'c' || chosen === 'f') return chosen;
  return lengthUnits() === 'ft' ? 'f' : 'c';
}
export const saveWeatherUnits = (units: WeatherUnits): void => void lsSet('huvo-wx-units', units);

/** Of the camera above the ground, in metres, for the range finder. */
export function cameraHeight(): number {
  const height = storedNumber('huvo-eyeh');
  return height > 0 ? height : 1.5;
}
export const saveCameraHeight = (metres: number): void => storeNumber('huvo-eyeh', metres);

/** Decibels that the sound meter adds to what the microphone gives. */
export const calibration = (): number => storedNumber('huvo-cal') || 94;
export const saveCalibration = (decibels: number): void => storeNumber('huvo-cal', decibels);

/** Degrees that a compass points away from true north here, east positive. */
export const declination = (): number => storedNumber('huvo-decl');
export const saveDeclination = (degrees: number): void => storeNumber('huvo-decl', degrees);
