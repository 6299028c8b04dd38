/** The per-device preferences of the field tools and the forecast. Both the tools and Settings change them. */
import type { Key } from '../core/keys';
import { lsGet, lsJson, lsSet } from '../core/store/device';
import type { Geo } from '../core/store/model';
import { hasGeo } from '../core/ui/map';
import type { LengthUnits } from './range';

/** "c" means °C and km/h, and "f" means °F and mph. */
export type WeatherUnits = 'c' | 'f';

const storedNumber = (key: Key): number => Number(lsGet(key)) || 0;
const storeNumber = (key: Key, value: number): void => void lsSet(key, String(value));

/** The location used for the sun, Polaris and the forecast, unless a venue has its own coordinates. */
export function savedPlace(): Geo | null {
  const place = lsJson('huvo-loc') as Geo | null;
  return hasGeo(place) ? { lat: Number(place.lat), lon: Number(place.lon) } : null;
}
export const savePlace = ({ lat, lon }: Geo): void => void lsSet('huvo-loc', JSON.stringify({ lat, lon }));

export const lengthUnits = (): LengthUnits => (lsGet('huvo-units') === 'ft' ? 'ft' : 'm');
export const saveLengthUnits = (units: LengthUnits): void => void lsSet('huvo-units', units);

/** Returns the chosen weather units. Until the user chooses, they follow the length units. */
export function weatherUnits(): WeatherUnits {
  const chosen = lsGet('huvo-wx-units');
  if (chosen === 'c' || chosen === 'f') return chosen;
  return lengthUnits() === 'ft' ? 'f' : 'c';
}
export const saveWeatherUnits = (units: WeatherUnits): void => void lsSet('huvo-wx-units', units);

/** The camera's height above the ground in metres, used by the range finder. */
export function cameraHeight(): number {
  const height = storedNumber('huvo-eyeh');
  return height > 0 ? height : 1.5;
}
export const saveCameraHeight = (metres: number): void => storeNumber('huvo-eyeh', metres);

/** The offset in decibels that the sound meter adds to the microphone's level. */
export const calibration = (): number => storedNumber('huvo-cal') || 94;
export const saveCalibration = (decibels: number): void => storeNumber('huvo-cal', decibels);

/** The local magnetic declination: the angle from true north to compass north, in degrees, east positive. */
export const declination = (): number => storedNumber('huvo-decl');
export const saveDeclination = (degrees: number): void => storeNumber('huvo-decl', degrees);
