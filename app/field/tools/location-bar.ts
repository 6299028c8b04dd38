/** Shows the saved location that the sun and Polaris tools use, with controls to change it. */
import { h } from '../../core/base/element';
import type { Geo } from '../../core/store/model';
import { button, empty } from '../../core/ui/components';
import { coordinateBoxes } from '../../core/ui/map';
import { busy, toast } from '../../core/ui/messages';
import { savedPlace, savePlace } from '../defaults';

/** @param onChange Called after a new location is saved. */
export function locBar(onChange: () => void): HTMLElement {
  const label = h('p');
  const paint = (): void => {
    const place = savedPlace();
    label.textContent = place
      ? `📍 ${place.lat.toFixed(4)}°, ${place.lon.toFixed(4)}°`
      : '📍 No location set';
    gps.classList.toggle('primary', !place);
  };
  const set = (place: Geo): void => {
    savePlace(place);
    paint();
    onChange();
  };

  const [lat, lon] = coordinateBoxes();
  const typed = h(
    'form',
    {
      class: 'loc-typed',
      hidden: true,
      noValidate: true,
      onsubmit: event => {
        event.preventDefault();
        if (![lat, lon].every(({ value, validity }) => value && validity.valid))
          return toast('Enter a valid latitude and longitude');
        set({ lat: Number(lat.value), lon: Number(lon.value) });
        typed.hidden = true;
        enter.focus();
      },
    },
    lat,
    lon,
    h('button', { type: 'submit', class: 'btn' }, 'Set'),
  );

  const enter = button('Enter', () => {
    typed.hidden = !typed.hidden;
    if (!typed.hidden) lat.focus();
  });

  async function locate(): Promise<void> {
    const askToType = (problem: string): void => {
      toast(problem);
      typed.hidden = false;
    };
    if (!navigator.geolocation) return askToType('Location is not available — enter coordinates.');
    try {
      const { coords } = await busy('Finding your location…', askPosition());
      set({ lat: coords.latitude, lon: coords.longitude });
    } catch (failure) {
      // Don't show an error if the user has left the tool meanwhile.
      if (!bar.isConnected) return;
      const refused = (failure as GeolocationPositionError).code === 1;
      askToType(
        refused ? 'Location permission denied — enter coordinates instead.' : 'Could not get location.',
      );
    }
  }

  const gps = button('Use GPS', locate);
  paint();
  const bar = h(
    'div',
    { class: 'loc-bar' },
    label,
    h('div', { class: 'actions loc-actions' }, gps, enter),
    typed,
  );
  return bar;
}

const askPosition = (): Promise<GeolocationPosition> =>
  new Promise((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject, {
      enableHighAccuracy: false,
      timeout: 10_000,
      maximumAge: 600_000,
    }),
  );

/**
 * Renders a tool that needs a location: the location bar, and below it the output of `draw`, which runs again when the
 * location changes. Both `draw` and this function return a clean-up function.
 */
export function withLocation(
  body: HTMLElement,
  draw: (view: HTMLElement, place: Geo) => () => void,
): () => void {
  const view = h('div', { class: 'view' });
  let end: (() => void) | null = null;
  let left = false;
  const show = (): void => {
    // A GPS fix can arrive after the user has left the tool.
    if (left) return;
    end?.();
    const place = savedPlace();
    view.replaceChildren(...(place ? [] : [empty('Set your location (GPS or coordinates) to calculate.')]));
    end = place && draw(view, place);
  };
  body.append(locBar(show), view);
  show();
  return () => {
    left = true;
    end?.();
  };
}
