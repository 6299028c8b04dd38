/** The form control for coordinates, taken from a map link, an address lookup or the device's GPS. */
import { h } from '../../base/element';
import type { Geo } from '../../store/model';
import { isObject } from '../../base/value';
import { button } from '../components';
import { buttonRow } from '../control-rows';
import { coordinateBoxes, geocode, parseMapLink, roundCoordinate } from '../map';
import { toast } from '../messages';
import type { MakeControl } from './field';

export const placeControl: MakeControl<'place'> = ({ key }, id, values, { form }) => {
  // A value that isn't an object is replaced by an empty one, so the boxes can be built for a
  // record without coordinates too.
  const stored = isObject(values[key]) ? values[key] : {};
  const [lat, lon] = coordinateBoxes(stored);
  /** Shows a toast, unless the form was closed before the result arrived. */
  const tell = (message: string): void => {
    if (form.isConnected) toast(message);
  };
  // The link, the address lookup and the GPS all end here. Setting `value` from code fires no
  // event, so an input event is dispatched by hand: `openForm` listens for it to clear old
  // validation messages and to update the summary.
  const fill = (geo: Geo, message: string): void => {
    lat.value = String(geo.lat);
    lon.value = String(geo.lon);
    form.dispatchEvent(new Event('input', { bubbles: true }));
    tell(message);
  };

  // A paste is read at once, and the change event that can follow calls `readLink` again with the
  // same text. Remembering that text prevents a second toast, and keeps coordinates corrected by
  // hand in between from being overwritten.
  let linkRead = '';
  const readLink = (): void => {
    const text = link.value.trim();
    if (text === linkRead) return;
    linkRead = text;
    const geo = parseMapLink(text);
    if (geo) fill(geo, 'Location read from link');
    else if (text)
      tell(
        'No coordinates found in that link. Short links from Google Maps (maps.app.goo.gl) need opening first: copy the full address then.',
      );
  };
  const link = h('input', {
    type: 'text',
    inputMode: 'url',
    autocomplete: 'off',
    placeholder: 'Paste a Google / Apple / OpenStreetMap link',
    'aria-label': 'Map link to read coordinates from',
    onchange: readLink,
    // A pasted link is complete, so parse it without waiting for the change event.
    onpaste: () => setTimeout(readLink),
  });

  const find = button('🔎 Find from address', findAddress, 'small');
  async function findAddress(): Promise<void> {
    const address = form.querySelector<HTMLTextAreaElement>('[data-key="address"]')?.value.trim();
    if (!address) return tell('Enter the address first');
    find.disabled = true;
    try {
      fill(await geocode(address), 'Location found');
    } catch (failure) {
      tell((failure instanceof Error && failure.message) || 'Lookup failed. Are you online?');
    }
    // Reached after a failure too, because the catch block doesn't rethrow.
    find.disabled = false;
    // The button lost the focus while it was disabled.
    if (document.activeElement === document.body) find.focus();
  }

  const here = (): void => {
    if (!navigator.geolocation) return tell('Location is not available here');
    navigator.geolocation.getCurrentPosition(
      ({ coords }) =>
        fill(
          { lat: roundCoordinate(coords.latitude), lon: roundCoordinate(coords.longitude) },
          'Using your current location',
        ),
      () => tell('Could not get your location'),
      { timeout: 10_000 },
    );
  };

  return {
    el: h(
      'div',
      { id, class: 'place' },
      lat,
      lon,
      link,
      buttonRow(find, button('📡 I’m here now', here, 'small')),
    ),
    wide: true,
    // The strings are tested, not the numbers: "0" is truthy, so a place on the equator or the
    // prime meridian is kept. A half-filled pair reads as null while the user types.
    read: () => ({
      [key]: lat.value && lon.value ? { lat: Number(lat.value), lon: Number(lon.value) } : null,
    }),
    // Equal when both boxes are filled or both are empty. With lat "51.5" and lon "", the
    // comparison is false === true, so the message goes to the empty lon box. `openForm` checks
    // this before it saves, otherwise the half pair would be stored as null.
    refused: () =>
      !lat.value === !lon.value
        ? null
        : { box: lat.value ? lon : lat, message: 'Enter both the latitude and the longitude, or neither' },
  };
};
