/*
 * Runs the field tools in a browser whose clock, sensors, camera, microphone and AR device are
 * under the control of the tests. Most expected numbers follow from simple geometry or from the
 * signal that is fed in, so a changed default, such as the camera height, changes them too.
 * `watchMedia` runs before the page's own scripts and keeps the tracks that were opened in
 * `window.media`, where `opened` reads their states. Through it the tests check that a tool lets
 * go of its camera or microphone once it is left, even when the permission comes late.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { standInLock } from '../app/field/fixtures/lockable-camera';
import { getPosition } from '../app/field/sun';
import { device, goTo, openApp, PHONE } from './app';
import { cameraAndMicrophone, holdDevice, SENSORS } from './signals';
import { toasted } from './toasts';

const LONDON = { lat: 51.5, lon: -0.12 };
const MORNING = new Date('2026-06-21T08:00:00Z');
const MEDIA = cameraAndMicrophone([128, 128, 128], 0.1);

/**
 * Goes through the section first, so it works from wherever the page is, also from another tool.
 */
const openTool = async (page: Page, name: string): Promise<void> => {
  await goTo(page, 'field');
  await page.getByRole('tab', { name }).click();
};

/** Records the page's media streams, and can delay the permission until `answer` is called. */
function watchMedia(): void {
  // Keeps the real function before it is replaced below. It must stay bound, since browsers reject
  // a `getUserMedia` that is called without its `MediaDevices` object. The whole function is sent
  // to the page as text, so it can't use variables from outside itself.
  const asked = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  const state = { tracks: [] as MediaStreamTrack[], late: false, answer: () => {} };
  // `window.media` is the same object as `state`, so a test that assigns `late` or `tracks` on it
  // changes what the replacement below does.
  Object.assign(window, { media: state });
  navigator.mediaDevices.getUserMedia = async wanted => {
    const stream = await asked(wanted);
    // The tracks are noted before the wait, so a test can see that the device is live while the
    // page is still waiting for its stream.
    state.tracks.push(...stream.getTracks());
    if (state.late) await new Promise<void>(resolve => (state.answer = resolve));
    return stream;
  };
}
declare global {
  interface Window {
    media: { tracks: MediaStreamTrack[]; late: boolean; answer: () => void };
  }
}
/** The states of the cameras and microphones that were ever opened. */
const opened = (page: Page): Promise<string[]> =>
  page.evaluate(() => window.media.tracks.map(track => track.readyState));

test('the light of a day, and the way to the sun, with the phone in one hand', async () => {
  const context = await device({ viewport: PHONE, permissions: SENSORS });
  const page = await openApp(context);
  await page.clock.install({ time: MORNING });
  // Timers keep running, but the date moves only when the test says so, however slow the machine is.
  await page.clock.setFixedTime(MORNING);
  // Minutes count from MORNING, not from the last call: after `advanceTo(1)`, `advanceTo(2)` means
  // 08:02 UTC. The date is set first, so that the timers which `runFor` then fires already see the
  // new time.
  const advanceTo = async (minute: number): Promise<void> => {
    await page.clock.setFixedTime(MORNING.getTime() + minute * 60_000);
    await page.clock.runFor(60_000);
  };
  await openTool(page, 'Sun');
  await page.getByText('Set your location (GPS or coordinates) to calculate.').waitFor();
  await page.getByRole('button', { name: 'Use GPS' }).click();
  await toasted(page, 'Location permission denied — enter coordinates instead.');
  await page.getByLabel('Latitude').fill('91');
  await page.getByRole('button', { name: 'Set', exact: true }).click();
  await toasted(page, 'Enter a valid latitude and longitude');
  await page.getByLabel('Latitude').fill(String(LONDON.lat));
  await page.getByLabel('Longitude').fill(String(LONDON.lon));
  await page.keyboard.press('Enter');
  // The coordinates are shown with four decimals, so 51.5 becomes 51.5000.
  await page.getByText('📍 51.5000°, -0.1200°').waitFor();

  const moment = page.locator('.live-time');
  // Leaves the hour open, because it depends on the time zone of the browser. The minutes are the
  // same in zones that differ from UTC by whole hours.
  await expect.poll(() => moment.textContent()).toMatch(/^\d\d:00 now$/);
  const length = page.getByText('Day length');
  expect(await length.textContent()).toBe('Day length 16h 38m');
  await advanceTo(1);
  await expect.poll(() => moment.textContent()).toMatch(/^\d\d:01 now$/);

  // 12 December is typed the same way whether the day or the month comes first.
  const date = page.getByLabel('Date');
  await date.focus();
  await page.keyboard.type('12122025');
  await expect.poll(() => date.inputValue()).toBe('2025-12-12');
  expect(await length.textContent()).toMatch('Day length 7h 5');
  expect(await moment.textContent()).toContain('(scrubbed)');
  // The chosen date must outlast a visit to another section.
  await goTo(page, 'bookings');
  await goTo(page, 'field');
  expect(await date.inputValue()).toBe('2025-12-12');
  // Back to the present, because the aiming below is compared with the position of the sun at
  // MORNING.
  await page.getByRole('button', { name: 'Now' }).click();

  const hold = await holdDevice(page);
  // The expected position comes from the app's own function, so what follows checks the directions
  // given to the user and not the astronomy. Pointing 40° short of the azimuth and 10° above the
  // sun must give “right 40°” and “down 10°”.
  const sun = getPosition(MORNING, LONDON.lat, LONDON.lon);
  await hold(sun.azimuth - 40, sun.altitude + 10, 15);
  await page.getByRole('button', { name: 'Aim with phone' }).click();
  await page.getByText('Turn right 40° · tilt down 10°').waitFor();
  // The declination is added to the compass heading: 40° short plus 40° is on target, so just the
  // tilt remains to be corrected.
  await page.getByLabel('Magnetic declination in degrees').fill('40');
  await page.getByText('Heading good · tilt down 10°').waitFor();
  await hold(sun.azimuth - 40, sun.altitude);
  await page.getByText('On the sun!').waitFor();

  // The refresh after a minute must not switch off the aiming.
  await hold(sun.azimuth - 80, sun.altitude);
  await page.getByText('Turn right 40° · tilt good').waitFor();
  await advanceTo(2);
  await expect.poll(() => moment.textContent()).toMatch(/^\d\d:02 now$/);
  // The button has this name while aiming is on, so finding it shows that the refresh left the
  // aiming alone.
  await page.getByRole('button', { name: 'Stop aiming' }).click();
  await page.getByText('Tap “Aim with phone” and hold the phone upright').waitFor();
});

test.each([
  ['without a compass', SENSORS, 'No compass sensor found on this device.'],
  ['that was refused its compass', [], 'Motion access was refused.'],
])('a device %s says so', async (_, allowed, problem) => {
  // Location is allowed in both cases, so that the tool gets as far as asking for the compass.
  const context = await device({ permissions: ['geolocation', ...allowed] });
  await context.setGeolocation({ latitude: LONDON.lat, longitude: LONDON.lon });
  const page = await openApp(context);
  await openTool(page, 'Polaris');
  await page.getByRole('button', { name: 'Use GPS' }).click();
  await page.getByText('it marks true north').waitFor();
  await page.getByRole('button', { name: 'Aim with phone' }).click();
  await page.locator('.tool-body').getByText(problem).waitFor();

  await page.getByRole('tab', { name: 'Range' }).click();
  const start = page.getByRole('button', { name: 'Start', exact: true });
  await start.click();
  // Waits until the start is under way. Otherwise the wait for the message and the second click
  // could meet a tool that has not reacted yet.
  await start.waitFor({ state: 'hidden' });
  // The Range tool speaks of a motion sensor where Polaris speaks of a compass. The refusal has no
  // “compass” in it, so there the replacement changes nothing and both tools must use the same
  // sentence.
  await page.locator('.tool-body').getByText(problem.replace('compass', 'motion')).waitFor();
  // The error message says to try again, so that must work.
  await start.click();
});

// The picture is the same neutral grey in all three cases, and the reading depends on what the
// camera does with it. Without a lock that really took hold, the grey reads as 6500K. With one, it
// reads as the locked 5600K. The stubborn camera shows that its word alone is not enough.
test.each([
  ['cannot be fixed', null, '6500K', 'This camera keeps auto white balance on'],
  ['only says that it is fixed', { min: 2500, max: 8000, stubborn: true }, '6500K', 'This camera keeps auto'],
  ['is fixed', { min: 2500, max: 8000 }, '5600K', 'Camera white balance locked at 5600K'],
])('a grey card through a camera whose white balance %s', async (_, lock, kelvin, note) => {
  const context = await device({ viewport: PHONE, permissions: ['camera'], args: MEDIA });
  await context.addInitScript(watchMedia);
  if (lock) await context.addInitScript(standInLock, lock);
  const page = await openApp(context);
  await openTool(page, 'WB');
  await page.getByRole('button', { name: 'Start camera' }).click();
  await page.getByText(kelvin, { exact: true }).waitFor();
  await page.getByText(note).waitFor();
  await page.getByRole('button', { name: 'Hold reading' }).click();
  await page.getByText('· held').waitFor();
  await goTo(page, 'bookings');
  // One entry means that the camera was opened once, and holding the reading opened no second
  // stream.
  expect(await opened(page)).toEqual(['ended']);
});

test('the loudness of a tone', async () => {
  const context = await device({ permissions: ['microphone'], args: MEDIA });
  await context.addInitScript(watchMedia);
  const page = await openApp(context);
  await openTool(page, 'Noise');
  await page.getByRole('button', { name: 'Start metering' }).click();
  await page.getByText('Loud — dialogue will struggle').waitFor();
  const figures = page.locator('.readouts');
  // `textContent` joins the three figures without spaces, hence “dBMin”. The minimum may be one
  // lower than the average and the maximum.
  const steady = /^Avg \(Leq\) 71 dBMin 7[01]Max 71$/;
  await expect
    .poll(async () => {
      // The text is returned as it was before the reset, so a bad reading fails this round and the
      // next one looks at fresh figures.
      const text = (await figures.textContent()) ?? '';
      // A busy machine drops audio for a moment, and that silence stays the minimum until the next reset.
      if (!steady.test(text)) await page.getByRole('button', { name: 'Reset' }).click();
      return text;
    })
    .toMatch(steady);
  // The offset is added to the level of the signal. With 64 the tone reads about 41, so the signal
  // itself is at about −23 dB, and the 71 before came from an offset about 30 higher. The maximum
  // has to come down as well, not stay at 71.
  await page.getByLabel('Calibration offset').fill('64');
  await page.getByText('Quiet room — good for sync sound').waitFor();
  await expect.poll(() => figures.textContent()).toMatch(/Max 4[01]$/);
  await page.getByRole('tab', { name: 'Sun' }).click();
  expect(await opened(page)).toEqual(['ended']);

  // A disconnected microphone delivers silence, which must not be shown as a quiet room.
  await page.getByRole('tab', { name: 'Noise' }).click();
  await page.getByRole('button', { name: 'Start metering' }).click();
  // The offset is not entered again: the reading is quiet because the 64 was kept while another
  // tool was open.
  await page.getByText('Quiet room — good for sync sound').waitFor();
  await expect.poll(() => figures.textContent()).toMatch(/Max 4[01]$/);
  await context.clearPermissions();
  await page.locator('.tool-body').getByText('Microphone unavailable: it was switched off').waitFor();
  // The old figures must go too, or the last level would look like a current one.
  expect(await figures.textContent()).toBe('Avg (Leq) — dBMin —Max —');
  await page.getByRole('button', { name: 'Start metering' }).waitFor();
});

test('a refused camera says so, and the keyboard stays on the button to try again', async () => {
  // The empty permission list is not what refuses here. The replaced `getUserMedia` below does,
  // which fixes both the moment and the wording of the error.
  const page = await openApp(await device({ permissions: [], args: MEDIA }));
  await openTool(page, 'WB');
  const start = page.getByRole('button', { name: 'Start camera' });
  // Refuse only once the disabled button has lost the focus, as happens behind a real permission prompt.
  await start.evaluate(button => {
    navigator.mediaDevices.getUserMedia = () => {
      button.blur();
      return Promise.reject(new Error('Permission denied'));
    };
  });
  await start.press('Enter');
  await page.locator('.wb-words').getByText('Camera unavailable: Permission denied').waitFor();
  expect(await start.evaluate(button => button === document.activeElement)).toBe(true);
});

test('an answer that comes once the tool was left opens nothing', async () => {
  const context = await device({ permissions: ['camera', 'microphone'], args: MEDIA });
  await context.addInitScript(watchMedia);
  const page = await openApp(context);
  for (const [tool, start] of [
    ['WB', 'Start camera'],
    ['Noise', 'Start metering'],
    ['Range', 'Start'],
  ] as const) {
    await openTool(page, tool);
    // Emptying the list keeps the ended tracks of the previous tool out of the comparisons below.
    // It has to be done before the click, as the wrapper adds tracks as soon as the device opens.
    await page.evaluate(() => Object.assign(window.media, { late: true, tracks: [] }));
    await page.getByRole('button', { name: start, exact: true }).click();
    // The device is live now, but the tool has not received the stream. Leaving at this point
    // gives it nothing to stop, so it has to stop the stream when `answer` hands it over.
    await expect.poll(() => opened(page), { message: tool }).toEqual(['live']);
    await page.getByRole('tab', { name: 'Sun' }).click();
    await page.evaluate(() => window.media.answer());
    await expect.poll(() => opened(page), { message: tool }).toEqual(['ended']);
  }
});

test('the distance and the height of a subject, from the tilt of a phone held askew', async () => {
  const context = await device({ viewport: PHONE, permissions: [...SENSORS, 'camera'], args: MEDIA });
  await context.addInitScript(watchMedia);
  const page = await openApp(context);
  const hold = await holdDevice(page);
  await openTool(page, 'Range');
  await page.getByText('AR measuring is not available on this phone or browser.').waitFor();
  // The phone is 1.5 m above the ground. At 10° below level the ground is 1.5 / tan 10° = 8.51 m
  // away, and the line of sight is 1.5 / sin 10° = 8.64 m. The third argument holds the phone
  // askew, which must not change the distance.
  await hold(120, -10, 8);
  await page.getByRole('button', { name: 'Start', exact: true }).click();
  // The sensor reports in tenths of a degree, so allow a small range.
  await page.getByText(/^8\.(49|50|51|52) m$/).waitFor();
  await hold(120, -10);
  await page.getByText('Tilt 10.0° below level · line of sight 8.64 m').waitFor();
  await page.getByText('8.51 m', { exact: true }).waitFor();
  // Freezing keeps the distance of 8.51 m while the phone is raised to the top of the subject. The
  // height is then 1.5 + 8.51 × tan 10° = 3.00 m.
  await page.getByRole('button', { name: 'Freeze' }).click();
  await hold(120, 10);
  await page.getByText('Subject height ≈ 3.00 m (top is 10.0° above level)').waitFor();
  await expect.poll(() => opened(page)).toEqual(['live']);
  // Changing the unit also ends the camera, so the tool has to be started again below. The height
  // is converted: 1.5 m / 0.3048 = 4.92 ft.
  await page.getByRole('button', { name: 'Feet' }).click();
  expect(await opened(page)).toEqual(['ended']);
  expect(await page.getByLabel('Camera height above the ground').inputValue()).toBe('4.92');
  await page.getByRole('button', { name: 'Start', exact: true }).click();
  // The phone still points 10° above level, and such a line never meets the ground, so there is no
  // distance to show.
  await page.getByText('aim lower').waitFor();
});

const packages = createRequire(import.meta.url);
/**
 * Reads a package's built script as text. The emulator has to be part of the init script itself,
 * because it must be in place before the app looks for AR.
 */
const code = (path: string): string => readFileSync(packages.resolve(path), 'utf8');

/** Emulates an AR phone 1.5 m above a large floor. `phone.look(degrees)` tilts it. */
const AR_PHONE = `
  ${code('iwer/build/iwer.min.js')}
  ${code('@iwer/sem/build/iwer-sem.min.js')}
  window.phone = new IWER.XRDevice(IWER.metaQuest3, { stereoEnabled: false });
  phone.installRuntime({ forceInstall: true });
  phone.installSEM(IWER_SEM.SyntheticEnvironmentModule);
  phone.position.set(0, 1.5, 0);
  phone.look = degrees => {
    const half = (degrees * Math.PI) / 360;
    phone.quaternion.set(Math.sin(half), 0, 0, Math.cos(half));
  };
  phone.sem.loadEnvironment({ spatialEntities: [{
    uuid: 'floor',
    semanticLabel_META: 'FLOOR',
    locatable_META: { orientation: { x: 1, y: 0, z: 0, w: 0 }, position: { x: 0, y: 0, z: 0 } },
    bounded2D_META: { offset: { x: -50, y: -50 }, extent: { width: 100, height: 100 } },
  }] });
`;
declare global {
  var phone: { look: (degrees: number) => void; activeSession?: XRSession };
  interface Window {
    answerAR?: () => void;
    endedAR?: boolean;
  }
}

test('lengths on a real surface, through the view of the camera', async () => {
  // Lets the browser draw WebGL in software, so the AR view also works on a machine without a
  // graphics card.
  const args = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader'];
  const context = await device({ viewport: PHONE, args });
  await context.addInitScript({ content: AR_PHONE });
  const page = await openApp(context);
  // A real phone puts the overlay above the AR view itself. The emulator doesn't.
  await page.addStyleTag({ content: '.ar-view { z-index: 1000 !important }' });
  // Positive angles look up, negative ones down; −90 points straight at the floor.
  const look = (degrees: number): Promise<void> => page.evaluate(angle => phone.look(angle), degrees);
  const isOpen = (): Promise<boolean> => page.evaluate(() => !!phone.activeSession);
  const view = page.getByRole('dialog', { name: 'AR measure' });
  const measure = page.getByRole('button', { name: 'Measure in AR' });
  const setPoint = view.getByRole('button', { name: 'Set point' });

  await openTool(page, 'Range');
  // Looking up, the view meets no floor, so there is no surface to set a point on.
  await look(30);
  await measure.click();
  await view.getByText('Move the phone slowly over a surface to find it').waitFor();
  await setPoint.click();
  await toasted(page, 'No surface under the reticle yet');
  // Straight down, the floor is as far away as the phone is high: 1.50 m. This first point lies
  // right below the phone.
  await look(-90);
  await view.getByText('1.50 m', { exact: true }).waitFor();
  await setPoint.click();
  // At 45° the floor is 1.5 / sin 45° = 2.12 m from the phone, and 1.5 / tan 45° = 1.50 m from the
  // first point. The final length must be the second figure, not the first.
  await look(-45);
  await view.getByText('2.12 m', { exact: true }).waitFor();
  await view.getByText('From point 1: 1.50 m · tap Set point').waitFor();
  await setPoint.click();
  await view.getByText('Length between the two points').waitFor();
  await view.getByText('1.50 m', { exact: true }).waitFor();
  // The second point ends the measurement but not the session, which stays open until Done.
  expect(await isOpen()).toBe(true);
  await view.getByRole('button', { name: 'Done' }).click();
  await view.waitFor({ state: 'detached' });

  // Hit testing is requested from a session that is already running, so this failure must also
  // close that session and not just the view.
  await page.evaluate(() => {
    XRSession.prototype.requestHitTestSource = () => Promise.reject(new Error('No depth here'));
  });
  await measure.click();
  await toasted(page, 'AR failed: No depth here');
  expect(await view.count()).toBe(0);
  expect(await isOpen()).toBe(false);

  // Leave while the permission request is still pending.
  await page.evaluate(() => {
    const system = navigator.xr!;
    const open = system.requestSession.bind(system);
    const answer = new Promise<void>(resolve => (window.answerAR = resolve));
    // Holds back the session until `answerAR` is called, and notes its end, since by then no view
    // is left that could show it.
    system.requestSession = async (...wanted) => {
      await answer;
      const session = await open(...wanted);
      session.addEventListener('end', () => (window.endedAR = true));
      return session;
    };
  });
  await measure.click();
  await setPoint.press('Escape');
  expect(await view.count()).toBe(0);
  // The session now opens for a view that is gone. It must be ended at once, and the view must not
  // come back.
  await page.evaluate(() => window.answerAR?.());
  await page.waitForFunction(() => window.endedAR);
  expect(await view.count()).toBe(0);

  const sun = page.getByRole('tab', { name: 'Sun' });
  await sun.press('Enter');
  expect(await sun.evaluate(tab => tab === document.activeElement)).toBe(true);
});
