/**
 * The column headings that the import recognises: the app's own asset register, the exports of Sortly, Cheqroom,
 * EZOfficeInventory and Rentman, insurers' schedules, and the same in German, French, Spanish, Dutch and Italian.
 */
import { plainLetters, wordList, type Cell } from './cell-text';
import type { Target } from './targets';

/** A `folder` column becomes a category or a place, depending on its cells. A `skip` column is never guessed. */
export type HeadingKind = Exclude<Target, ''> | 'folder' | 'skip';

export interface Heading {
  kind: HeadingKind;
  /** Of two columns of one kind, the lower rank wins. */
  rank: number;
  /** The heading is in no list and was matched by a word rule. */
  loose?: true;
}

/** One list per rank, written as `headKey` leaves them. For `value`: replacement values, prices, purchase prices. */
const HEADINGS: Record<HeadingKind, string[]> = {
  name: [
    `item, item name, name, entry name, asset name, equipment, equipment name, gear, kit, product name,
      article, artikel, bezeichnung, designation, nom, nombre, naam, nome, articolo, articulo, what`,
    `description, item description, asset description, equipment description, product, title, asset,
      beschreibung, descripcion, descrizione, omschrijving`,
  ],
  make: [
    `make, brand, manufacturer, maker, mfr, mfg, hersteller, marke, marque, fabricant, marca,
      fabricante, merk`,
  ],
  model: [
    `model, model name, model number, model no, model #, product model number, modell, modele, modelo,
      modello`,
  ],
  category: [
    `category, categories, item category, equipment category, asset category, kategorie, categorie,
      categoria`,
    `type, item type, equipment type, type of equipment, asset type, product type, product group,
      group, department, class, section, typ, gruppe`,
  ],
  folder: [
    `primary folder, folder, folder name, parent folder`,
    `subfolder, sub folder, subfolder level1, subfolder level 1`,
  ],
  serial: [
    `serial number, serial, serial no, serial #, serial num, serial numbers, s/n, sn, s n,
      serial number/id, serial/id, seriennummer, serien nr, seriennr, numero de serie, n de serie,
      no de serie, serienummer, numero di serie, matricola`,
    `asset identification number, identification number, imei`,
  ],
  qty: [
    `quantity, qty, quantity owned, count, units, no of units, number of units, pcs, pieces, how many,
      owned, current quantity, initial stock quantity, stock, in stock, stock level, on hand, anzahl,
      menge, stuck, stk, quantite, qte, cantidad, aantal, quantita, q ta, qta, pezzi, unidades, uds, stuckzahl`,
  ],
  value: [
    `replacement value, replacement cost, replacement value each, replacement price, replacement,
      replacement charge, insured value, sum insured, value each, unit value, new for old value,
      new replacement value, replacement cost new, neuwert, wiederbeschaffungswert,
      valeur de remplacement, valeur a neuf, valor de reposicion, vervangingswaarde`,
    `value, current value, estimated value, estimated current value, price, unit price, cost,
      unit cost, worth, amount, wert, valeur, valor, waarde, valore, prix, preis, precio, prijs, prezzo,
      einzelpreis, stuckpreis, prix unitaire, prix unitaire ht, precio unitario, stuksprijs, prezzo unitario`,
    `purchase price, purchase cost, cost price, price paid, paid, purchase value, original cost,
      original price, original value, bought for, kaufpreis, prix d achat, precio de compra,
      aankoopprijs, prezzo di acquisto, anschaffungspreis, aanschafprijs`,
  ],
  total: [
    `total, total value, total cost, total price, line total, extended value, extended price,
      ext value, total replacement value, total stock cost, subtotal, gesamt, gesamtwert, summe, totaal,
      gesamtpreis, totale, importe`,
  ],
  location: [
    `location, where, where it is, where kept, kept in, kept at, stored, stored at, stored in, storage,
      storage location, place, location name, default location name, home location, case, bin, shelf,
      room, site, standort, lagerort, ort, emplacement, lieu, ubicacion, locatie, posizione,
      lagerplatz, ubicazione`,
  ],
  purchased: [
    `purchased, purchase date, date purchased, purchased on, date of purchase, purchase, bought,
      bought on, date bought, buy date, acquired, date acquired, acquisition date, kaufdatum,
      gekauft am, date d achat, fecha de compra, aankoopdatum, data di acquisto,
      anschaffungsdatum, aanschafdatum, data acquisto`,
  ],
  warranty: [
    `warranty until, warranty, warranty date, warranty expiry, warranty expires, warranty expiration,
      warranty end, warranty end date, warranty expiry date, warranty expiration date, garantie,
      garantie bis, garantia, garanzia`,
  ],
  serviceEvery: [
    `service every, service interval, service every months, service interval months, service months,
      maintenance interval`,
  ],
  firmware: [`firmware, firmware version, fw, fw version, software version`],
  lastService: [
    `last service, last serviced, last service date, serviced, last maintenance, last checked,
      last calibration`,
  ],
  notes: [
    `notes, note, comments, comment, remarks, remark, internal remark, details, memo, info, bemerkung,
      bemerkungen, notizen, remarques, notas, opmerkingen, opmerking, commentaire, commentaires,
      observaciones, comentarios`,
  ],
  skip: [
    `id, #, no, pos, line, item no, item number, item #, asset #, asset no, asset number, asset id,
      asset tag, tag, tags, sku, code, barcode, codes, qr code, upc, sortly id, entry type, unit,
      min level, max level, photo, photos, photo urls, image, picture, display picture url,
      document attachments, kind, kit name, vendor, supplier, purchased from, where purchased, store,
      retailer, subgroup, sub group, subcategory, sub category, status, condition, owner, assigned to,
      custodian, weight, retire, retired on, day rate, daily rate, rental price, rental rate, rate,
      price per day, week rate, hire rate, hire price, tagespreis, tagesmiete, mietpreis, discount, vat,
      tax, currency, year, age, link, url, website, flag, rental/sales, rental /sales price,
      residual value, book value,
      depreciated value, salvage value, location #, location identification number, retire comments,
      reason for retiring, transaction note`,
  ],
};

/** Tried in order on headings that are in no list, so specific rules come before general ones. */
const WORD_RULES: [pattern: RegExp, kind: HeadingKind, rank: number][] = [
  [/\b(?:photo|image|picture|barcode|qr|url|attachment)/, 'skip', 0],
  [/\bsub ?folder/, 'folder', 2],
  [/\bsub ?(?:group|categor)/, 'skip', 0],
  [/\b(?:rental|hire|day|daily|weekly|week) (?:rate|price|charge|cost)\b/, 'skip', 0],
  [/\b(?:serial|s\/n)\b/, 'serial', 0],
  [/\blast (?:service|maintenance|calibration|check)/, 'lastService', 0],
  [/\bservice (?:every|interval)/, 'serviceEvery', 0],
  [/\b(?:warranty|garantie)/, 'warranty', 0],
  [/\bfirmware\b/, 'firmware', 0],
  [
    /\b(?:purchased?|bought|acquired|acquisition)\b.*\bdate\b|\bdate\b.*\b(?:purchased?|bought|acquired)\b/,
    'purchased',
    0,
  ],
  [/\b(?:total|extended)\b/, 'total', 0],
  [/\b(?:residual|book|depreciated|salvage)\b/, 'skip', 0],
  [/\breplacement\b|\binsured (?:value|sum|amount)/, 'value', 0],
  [/\b(?:purchased?|bought|paid|original)\b.*\b(?:price|cost|value|amount)\b/, 'value', 2],
  [/\b(?:value|price|cost|worth)\b/, 'value', 1],
  [/\b(?:qty|quantity|quantities)\b/, 'qty', 0],
  [/\b(?:location|stored|storage)\b/, 'location', 0],
  [/\bcategor/, 'category', 0],
  [/\bfolder\b/, 'folder', 0],
  [/\bmodel\b/, 'model', 0],
  [/\b(?:brand|manufacturer|make)\b/, 'make', 0],
  [/\b(?:note|comment|remark)s?\b/, 'notes', 0],
  [/\b(?:item|equipment|product|asset) (?:name|description)\b/, 'name', 0],
  [/\bdescription\b/, 'name', 1],
  [/\bname\b/, 'name', 1],
  [/\btype\b/, 'category', 1],
];

/** The keys of the headings that `assetRegister` writes. */
const REGISTER = wordList(
  'item, category, serial number, where, quantity, value each, total, purchased, warranty until, firmware, last service, notes',
);

const LISTED = new Map<string, Heading>(
  Object.entries(HEADINGS).flatMap(([kind, ranks]) =>
    ranks.flatMap((words, rank) => wordList(words).map(key => [key, { kind: kind as HeadingKind, rank }])),
  ),
);

/** The form in which headings are compared. Units in brackets drop out: "Value (USD)" becomes "value". */
export const headKey = (heading: Cell): string =>
  plainLetters(String(heading ?? '').slice(0, 200))
    .replace(/\([^)]*\)/g, ' ')
    .replace(/[^a-z0-9#/]+/g, ' ')
    .trim();

/** Looks in the lists only, without the word rules. */
export const listedHeading = (heading: Cell): Heading | undefined => LISTED.get(headKey(heading));

export function headingKind(heading: Cell): Heading | undefined {
  const key = headKey(heading);
  const listed = LISTED.get(key);
  if (listed) return listed;
  const rule = WORD_RULES.find(([pattern]) => pattern.test(key));
  return rule && { kind: rule[1], rank: rule[2], loose: true };
}

export const isRegister = (head: string[] | null): boolean =>
  !!head &&
  REGISTER.every((key, column) => headKey(head[column]) === key) &&
  !head.slice(REGISTER.length).some(Boolean);
