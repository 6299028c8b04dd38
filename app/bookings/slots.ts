/** The slots that other folders fill from their `plug.ts`. Numbers below give the sort order of Bookings' entries. */
import { lazySlot, slot } from '../core/base/slot';
import type { Booking } from '../core/store/model';
import type { SecondaryAction } from '../core/ui/secondary-action';
import type { Navigate, View } from './navigation';
import type { ChecklistAction } from './workflow/default-lines';

export type RenderView = (booking: Booking, go: Navigate) => HTMLElement;

interface Tile {
  icon: string;
  label: string;
  open: (go: Navigate) => unknown;
}

/** A block of the "Workflow, budget, quote & invoice" fold. */
export interface WorkBlock {
  /** The block's facts in the fold's summary line. They come before the booking's stage. */
  summary: (booking: Booking) => string[];
  render: RenderView;
}

/** Full-page views of one booking. Build `render` with `lazyView`. */
export const views = slot<{ id: View; render: RenderView }>();

/** The tiles above the month. Pipeline is 10, Hours & statistics 40. */
export const tiles = slot<Tile>();

/** The buttons under the month's tiles. */
export const monthActions = slot<SecondaryAction>();

/** Handlers for the "→" button on checklist lines. */
export const checklistArrows = slot<{
  action: ChecklistAction;
  open: (booking: Booking, go: Navigate) => void;
}>();

/** Called before a view is rendered in place of the current one. `next` is null when the section is left. */
export const beforeLeaving = slot<(next: { view: View; id?: string } | null) => void>();

// The slots below load together with the booking page, so their entries render synchronously.

/** Buttons and links at the foot of the booking's summary card. */
export const summaryActions = lazySlot<(booking: Booking) => HTMLElement[]>();

/** The booking's row of tools. The stripboard is 20. */
export const tools = lazySlot<RenderView>();

/** The blocks that follow the workflow in the work fold. */
export const workBlocks = lazySlot<WorkBlock>();
