/** The main window's place on the screen, kept in a file for the next start. */
import { readFileSync, writeFileSync } from 'node:fs';
import type { Display, Rectangle } from 'electron';

interface WindowState {
  /** Where the window is when it is neither maximised nor minimised. */
  bounds?: Rectangle;
  maximized?: boolean;
}

/** How far the saved window may reach beyond a display's work area. Some systems count invisible borders. */
const TOLERANCE = 20;

export function readState(file: string): WindowState {
  try {
    const state: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return state && typeof state === 'object' && !Array.isArray(state) ? state : {};
  } catch {
    // Missing at the first start, or damaged.
    return {};
  }
}

export function saveState(file: string, changes: WindowState): void {
  try {
    writeFileSync(file, JSON.stringify({ ...readState(file), ...changes }));
  } catch {
    // The next start then uses the previous place.
  }
}

/** Returns the saved bounds, if they are valid and still on a display. */
export function usableBounds({ bounds }: WindowState, displays: Display[]): Rectangle | null {
  const { x, y, width, height } = bounds ?? {};
  if (!isWhole(x) || !isWhole(y) || !isWhole(width) || !isWhole(height)) return null;
  const fits = displays.some(
    ({ workArea: area }) =>
      x >= area.x - TOLERANCE &&
      y >= area.y - TOLERANCE &&
      x + width <= area.x + area.width + TOLERANCE &&
      y + height <= area.y + area.height + TOLERANCE,
  );
  return fits ? { x, y, width, height } : null;
}

// Electron throws if bounds have fractions.
const isWhole = (value: unknown): value is number => Number.isInteger(value);
