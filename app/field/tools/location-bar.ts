/** Where the sun and the pole star are reckoned for, and how to change it. */
import { h } from '../../core/base/element';
import type { Geo } from '../../core/store/model';
import { button, empty } from '../../core/ui/blocks';
import { coordinateBoxes } from '../../core/ui/map';
import { busy, toast } from '../../core/ui/messages';
import { savedPlace, savePlace } from '../defaults';

/** @param onChange runs after each new place */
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
      // Whoever left meanwhile has no use for it.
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
 * A tool that has to know where it is: the location bar, and under it what `draw` makes of the place, again for each new
 * one. Gives the way to end it, as `draw` does.
 */
export function atSavedPlace(
  body: HTMLElement,
  draw: (view: HTMLElement, place: Geo) => () => void,
): () => void {
  const view = h('div', { class: 'view' });
  let end: (() => void) | null = null;
  let left = false;
  const show = (): void => {
    // The device may find its position only after the tool was left.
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
