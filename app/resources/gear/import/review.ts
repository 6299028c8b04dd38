/** The state of the sheet's second step: a table, the user's choices about it, and the plan that follows from them. */
import { db } from '../../../core/store/database';
import type { Sheet, Table } from '../../../formats/table';
import { buildItems, type BuildResult } from './build-items';
import { guessColumns } from './guess-columns';
import { findHeader } from './heading-row';
import { layout, type HeaderChoice, type Layout } from './layout';
import { planGearImport, type Action, type Plan, type PlanRow } from './plan';
import type { LoneWordChoice } from './row-kinds';
import { SHARED_TARGETS, type Target } from './targets';
import type { RowWord } from './wording';

export interface Duplicate {
  row: PlanRow;
  /** Names the source row that the item came from, and the item's place in it. */
  key: string;
}

export class ImportReview {
  sheet!: Sheet;
  layout!: Layout;
  targets!: Target[];
  /** The columns that have something in them. */
  live!: number[];
  build!: BuildResult;
  plan!: Plan;
  duplicates!: Duplicate[];
  /** What to do with every duplicate that has no choice of its own. */
  everyDuplicate: Action = 'skip';
  private lone: LoneWordChoice = 'auto';
  /** Keyed by source row, so that a choice survives a change of the columns. */
  private readonly ownChoices = new Map<string, Action>();

  constructor(readonly table: Table) {
    this.chooseSheet(
      Math.max(
        0,
        table.sheets.findIndex(({ hidden }) => !hidden),
      ),
    );
  }

  get rowWord(): RowWord {
    return this.layout.list ? 'line' : 'row';
  }

  chooseSheet(index: number): void {
    this.sheet = this.table.sheets[index] ?? this.sheet;
    this.ownChoices.clear();
    this.analyse('auto');
  }

  /** Switching the headings on prefers a recognised heading row, which may lie below title lines. */
  useHeadings(on: boolean): void {
    this.analyse(on && findHeader(this.sheet.rows) >= 0 ? 'auto' : on);
  }

  /** Returns the columns that had this target and are now skipped. */
  setTarget(column: number, target: Target): number[] {
    const exclusive = target !== '' && !SHARED_TARGETS.includes(target);
    const displaced = this.live.filter(
      other => exclusive && other !== column && this.targets[other] === target,
    );
    for (const other of displaced) this.targets[other] = '';
    this.targets[column] = target;
    this.replan();
    return displaced;
  }

  setLone(lone: LoneWordChoice): void {
    this.lone = lone;
    this.replan();
  }

  chooseFor({ row, key }: Duplicate, action: Action): void {
    this.ownChoices.set(key, action);
    row.action = action;
  }

  chooseForAll(action: Action): void {
    this.everyDuplicate = action;
    this.ownChoices.clear();
    for (const { row } of this.duplicates) row.action = action;
  }

  /** Returns the first three different values of a column. */
  examples(column: number): string[] {
    const found = new Set<string>();
    for (const { cells } of this.layout.body) {
      const value = cells[column]?.replace(/\s+/g, ' ').trim();
      if (value && found.add(value).size === 3) break;
    }
    return [...found];
  }

  private analyse(header: HeaderChoice): void {
    this.layout = layout(this.sheet.rows, header);
    this.targets = guessColumns(this.layout);
    this.live = [...this.targets.keys()].filter(column =>
      this.layout.body.some(({ cells }) => cells[column]),
    );
    this.setLone('auto');
  }

  private replan(): void {
    const own = [...new Set(db.gear.flatMap(({ category }) => category?.trim() || []))];
    this.build = buildItems(this.layout, this.targets, { own, lone: this.lone });
    this.plan = planGearImport(this.build.items, { matchNames: true });
    // Every built item has a name, so the plan's rows are in step with `at`. One line can hold several items.
    const { at } = this.build;
    this.duplicates = this.plan.rows.flatMap((row, index) =>
      row.match ? { row, key: `${at[index]}:${index - at.indexOf(at[index] ?? 0)}` } : [],
    );
    for (const { row, key } of this.duplicates) row.action = this.ownChoices.get(key) ?? this.everyDuplicate;
  }
}
