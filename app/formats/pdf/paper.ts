import { enc, escaped } from './characters';
import { textWidth } from './measure';

/** The size of an A4 page, in points. */
export const PAGE = { width: 595.28, height: 841.89 };
const MARGIN = 42;
const FOOTER = 24;
export const LEFT = MARGIN;
const TEXT_WIDTH = PAGE.width - 2 * MARGIN;
export const TOP = PAGE.height - MARGIN;
const BOTTOM = MARGIN + FOOTER;

export interface Type {
  size: number;
  bold?: boolean;
  /** The text colour, from 0 (black) to 1 (white). */
  gray?: number;
}

/** A clickable area of a page that opens a URL. */
export interface LinkArea {
  page: number;
  /** The left, bottom, right and top coordinates, separated by spaces. */
  rect: string;
  href: string;
}

/**
 * Collects a document's pages as they are filled from the top down. `y` is measured from the bottom of the page. With a
 * `scale` below 1 everything but the footer is drawn smaller, so that more fits on a page.
 */
export class Paper {
  /** The drawing operations of each page. */
  readonly pages: string[][] = [[]];
  readonly links: LinkArea[] = [];
  y = TOP;
  /** The width of the text area, in the coordinates used for drawing. */
  readonly width: number;

  /** @param short a page that ends early, to leave more text for the next one, and the height to leave free on it */
  constructor(
    readonly scale = 1,
    private readonly short?: { page: number; free: number },
  ) {
    this.width = TEXT_WIDTH / scale;
  }

  /** The lower edge of the current page's text area. */
  get bottom(): number {
    const free = this.short?.page === this.pages.length ? this.short.free : 0;
    return TOP - (TOP - BOTTOM) / this.scale + free;
  }

  /** Starts a new page if less than `height` is left, unless the current page is still empty. */
  room(height: number): void {
    if (this.y - height < this.bottom && this.y < TOP) this.newPage();
  }

  newPage(): void {
    this.pages.push([]);
    this.y = TOP;
  }

  /** Draws one line of text with its baseline at `y`. The text must already be mapped by `enc`. */
  text(text: string, x: number, y: number, type: Type, page = this.pages.at(-1)): void {
    if (!text) return;
    const { size, bold = false, gray = 0 } = type;
    page?.push(
      `BT /${bold ? 'F2' : 'F1'} ${size} Tf ${num(gray)} g ${num(x)} ${num(y)} Td (${escaped(text)}) Tj ET`,
    );
  }

  /** Draws text on one line, shrinking the font if the text would be wider than `width`. */
  fitted(text: string, x: number, y: number, width: number, type: Type, page?: string[]): void {
    const mapped = enc(text);
    const natural = textWidth(mapped, type.size, type.bold);
    const size = natural > width ? Math.floor((type.size * width * 100) / natural) / 100 : type.size;
    this.text(mapped, x, y, { ...type, size }, page);
  }

  /** Turns the line of text at the current `y` into a link to `href`. */
  link(href: string, width: number, size: number, x = LEFT): void {
    const onPage = (x: number, y: number): number[] => [
      LEFT + (x - LEFT) * this.scale,
      TOP + (y - TOP) * this.scale,
    ];
    const corners = [...onPage(x, this.y - size / 4), ...onPage(x + width, this.y + size)];
    const rect = corners.map(num).join(' ');
    this.links.push({ page: this.pages.length - 1, rect, href });
  }

  /** Draws a horizontal rule across the full text width. */
  rule(gray: number, thickness: number, y = this.y): void {
    this.pages
      .at(-1)
      ?.push(
        `${num(gray)} G ${thickness} w ${num(LEFT)} ${num(y)} m ${num(LEFT + this.width)} ${num(y)} l S`,
      );
  }

  box(x: number, y: number, width: number, height: number, gray: number, thickness: number): void {
    this.pages
      .at(-1)
      ?.push(`${num(gray)} G ${thickness} w ${num(x)} ${num(y)} ${num(width)} ${num(height)} re S`);
  }

  /** Adds the footer and page number to every page, and returns the pages' content streams. */
  finish(footer: string): string[] {
    const type = { size: 7.5, gray: 0.45 };
    const y = MARGIN - 12;
    if (this.scale < 1) {
      const origin = [LEFT, TOP].map(edge => num(edge * (1 - this.scale)));
      for (const page of this.pages) {
        page.unshift(`q ${this.scale} 0 0 ${this.scale} ${origin.join(' ')} cm`);
        page.push('Q');
      }
    }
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
