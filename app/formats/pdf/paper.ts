import { enc, escaped } from './characters';
import { textWidth } from './measure';

/** An A4 page, in points. The footer stands in a band above the bottom margin's edge. */
export const PAGE = { width: 595.28, height: 841.89 };
const MARGIN = 42;
const FOOTER = 24;
export const LEFT = MARGIN;
export const TEXT_WIDTH = PAGE.width - 2 * MARGIN;
export const TOP = PAGE.height - MARGIN;
export const BOTTOM = MARGIN + FOOTER;

export interface Type {
  size: number;
  bold?: boolean;
  /** From 0, black, to 1, white. */
  gray?: number;
}

/** An area of a page that opens an address when it is tapped. */
export interface LinkArea {
  page: number;
  /** Left, bottom, right and top, as the file writes them. */
  rect: string;
  href: string;
}

/** The pages of a document while they are filled from the top down. Heights are measured from the foot of the page. */
export class Paper {
  /** The drawing operations of each page. */
  readonly pages: string[][] = [[]];
  readonly links: LinkArea[] = [];
  y = TOP;

  /** Begins a new page unless `height` is left on this one. An untouched page has no more to offer than this. */
  room(height: number): void {
    if (this.y - height < BOTTOM && this.y < TOP) this.newPage();
  }

  newPage(): void {
    this.pages.push([]);
    this.y = TOP;
  }

  /** Draws a line of text that has been mapped for the fonts, its baseline at `y`. */
  text(text: string, x: number, y: number, type: Type, page = this.pages.at(-1)): void {
    if (!text) return;
    const { size, bold = false, gray = 0 } = type;
    page?.push(
      `BT /${bold ? 'F2' : 'F1'} ${size} Tf ${num(gray)} g ${num(x)} ${num(y)} Td (${escaped(text)}) Tj ET`,
    );
  }

  /** Draws text on one line, in smaller type where it would be wider than `width`. */
  fitted(text: string, x: number, y: number, width: number, type: Type, page?: string[]): void {
    const mapped = enc(text);
    const natural = textWidth(mapped, type.size, type.bold);
    const size = natural > width ? Math.floor((type.size * width * 100) / natural) / 100 : type.size;
    this.text(mapped, x, y, { ...type, size }, page);
  }

  /** Makes the line of text at the writing position open `href`. */
  link(href: string, width: number, size: number): void {
    const rect = [LEFT, this.y - size / 4, LEFT + width, this.y + size].map(num).join(' ');
    this.links.push({ page: this.pages.length - 1, rect, href });
  }

  /** Draws a line across the text's width at the writing position. */
  rule(gray: number, thickness: number, y = this.y): void {
    this.pages
      .at(-1)
      ?.push(
        `${num(gray)} G ${thickness} w ${num(LEFT)} ${num(y)} m ${num(LEFT + TEXT_WIDTH)} ${num(y)} l S`,
      );
  }

  box(x: number, y: number, width: number, height: number, gray: number, thickness: number): void {
    this.pages
      .at(-1)
      ?.push(`${num(gray)} G ${thickness} w ${num(x)} ${num(y)} ${num(width)} ${num(height)} re S`);
  }

  /** Puts the footer and the page's number on every page. */
  finish(footer: string): string[] {
    const type = { size: 7.5, gray: 0.45 };
    const y = MARGIN - 12;
    for (const [i, page] of this.pages.entries()) {
      const number = `${i + 1} / ${this.pages.length}`;
      const width = textWidth(number, type.size);
      this.fitted(footer, LEFT, y, TEXT_WIDTH - width - 12, type, page);
      this.text(number, LEFT + TEXT_WIDTH - width, y, type, page);
    }
    return this.pages.map(page => page.join('\n'));
  }
}

const num = (value: number) => String(Math.round(value * 100) / 100);
