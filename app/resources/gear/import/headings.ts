/**
 * The column headings that the import recognises: the app's own asset register, the exports of Sortly, Cheqroom,
 * EZOfficeInventory and Rentman, insurers' schedules, and the same in other European languages.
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
      article, artikel, bezeichnung, designation, nom, nombre, naam, nome, articolo, articulo, what,
      gerat, gerate, gegenstand, materiel, equipement, objet, equipo, apparaat, apparecchio, oggetto,
      object, bien, bene, equipamento, utrustning, udstyr, utstyr,
      品名, 機材名, 機材, 名称, 商品名, アイテム, 设备, 设备名称, 器材, 품명, 장비, наименование, название`,
    `description, item description, asset description, equipment description, product, title, asset,
      beschreibung, descripcion, descrizione, omschrijving, material, benamning, benaevnelse, libelle,
      thing, teil, device, tool, objekt, ausrustung, benennung, artikelbezeichnung, produktname, appareil,
      intitule, produit, element, attrezzatura, apparecchiatura, strumento, prodotto, cosa,
      denominazione, aparato, objeto, elemento, producto, denominacion, apparatuur, toestel, benaming,
      nimi, tuote, laite, artigo, designacao, descricao, foremal, namn, navn, betegnelse, genstand, gjenstand, nazwa, sprzet,
      przedmiot, nazev, was, quoi, wat`,
  ],
  make: [
    `make, brand, manufacturer, maker, mfr, mfg, hersteller, marke, marque, fabricant, marca,
      fabricante, merk, fabrikat, fabrikant, produttore, constructeur, producent, company, firma,
      costruttore, casa produttrice, constructora, marka, m rke, tillverkare, vyrobce, brand name,
      メーカー, ブランド, 品牌, 制造商, 제조사, производитель`,
  ],
  model: [
    `model, model name, model number, model no, model #, product model number, modell, modele, modelo,
      modello, mdl, model type, typenbezeichnung, typbezeichnung, modelnummer,
      型番, モデル, 機種, 型号, 모델, модель`,
  ],
  category: [
    `category, categories, item category, equipment category, asset category, kategorie, categorie,
      categoria,
      カテゴリ, カテゴリー, 分類, 種類, 类别, 分类, 종류, категория`,
    `type, item type, equipment type, type of equipment, asset type, product type, product group, group,
      department, class, section, typ, gruppe`,
  ],
  folder: [
    `primary folder, folder, folder name, parent folder`,
    `subfolder, sub folder, subfolder level1, subfolder level 1`,
  ],
  serial: [
    `serial number, serial, serial no, serial #, serial num, serial numbers, s/n, sn, s n,
      serial number/id, serial/id, seriennummer, serien nr, seriennr, numero de serie, n de serie,
      no de serie, serienummer, numero di serie, matricola, fabr nr, fabriknummer, fabriknr, fabrik nr,
      fabrikationsnummer, geratenummer, gerate nr, chassis no, body no, matricule, serie,
      numero de fabrication, n de fabrication, numero di matricola, n matricola, serienr, nr seryjny,
      numer seryjny, vyrobni cislo, serijski broj,
      シリアル番号, シリアル, シリアルno, 製造番号, 序列号, 시리얼번호, серииныи номер`,
    `asset identification number, identification number, imei`,
  ],
  qty: [
    `quantity, qty, quantity owned, count, units, no of units, number of units, pcs, pieces, how many,
      owned, current quantity, initial stock quantity, stock, in stock, stock level, on hand, anzahl,
      menge, stuck, stk, quantite, qte, cantidad, aantal, quantita, q ta, qta, pezzi, unidades, uds,
      stuckzahl, bestand, stck, nombre d unites, unites, exemplaires, numero pezzi, n pezzi, pz, unita,
      num unidades, stuks, hoeveelheid, quantidade, qtd, antal, ilosc, szt, pocet, ks,
      antall, maara, kpl, lkm, 数量, 個数, 台数, 수량, количество, кол во`,
  ],
  value: [
    `replacement value, replacement cost, replacement value each, replacement price, replacement,
      replacement charge, insured value, sum insured, value each, loss value, unit value,
      new for old value, new replacement value, replacement cost new, neuwert, wiederbeschaffungswert,
      valeur de remplacement, valeur a neuf, valor de reposicion, vervangingswaarde, neupreis,
      wiederbeschaffungspreis, valeur assuree, valore assicurato, valore assicurativo, valor asegurado,
      verzekerde waarde, nieuwwaarde,
      価格, 金額, 単価, 購入金額, 購入価格, 取得価額, 价格, 单价, 가격, цена`,
    `value, current value, estimated value, estimated current value, price, unit price, cost, unit cost,
      worth, amount, wert, valeur, valor, waarde, valore, prix, preis, precio, prijs, prezzo,
      einzelpreis, stuckpreis, prix unitaire, prix unitaire ht, p u, pvp, precio unitario, stuksprijs,
      prezzo unitario, zeitwert, montant, cout, costo, coste, importo, custo, valor unitario, preco,
      pris, varde, verdi, kostnad, hinta, arvo, cena, wartosc, koszt`,
    `purchase price, purchase cost, cost price, price paid, paid, purchase value, original cost,
      original price, original value, bought for, ek, ek netto, einkaufspreis, kaufpreis, prix d achat, precio de compra,
      aankoopprijs, prezzo di acquisto, anschaffungspreis, aanschafprijs, ahk, anschaffungskosten,
      cout d achat, cout d acquisition, valeur d achat, costo di acquisto, costo d acquisto, pagato,
      pagado, paye, bezahlt, betaald`,
  ],
  total: [
    `total, total value, total cost, total price, line total, extended value, extended price, ext value,
      total replacement value, total stock cost, subtotal, gesamt, gesamtwert, summe, totaal,
      gesamtpreis, totale, importe,
      合計, 総額, 总价, 합계`,
  ],
  location: [
    `location, where, where it is, where kept, kept in, kept at, stored, stored at, stored in, storage,
      storage location, place, situation, situacion, location name, default location name, home location, standort, lagerort,
      ort, emplacement, lieu, localisation, ubicacion, locatie, posizione, lagerplatz, ubicazione, plats,
      magazzino, kept, held, held at, located, container, lives in, lives, liegt in, ligt in, position in store, depot,
      aufbewahrung, aufbewahrungsort, lagerung, lager, ablage, stellplatz, platz, rangement, endroit,
      luogo, collocazione, deposito, sede, lugar, almacen, sitio, plaats, plek, opslag, opslagplaats,
      bergplaats, magazijn, local de armazenamento, localizacao, armazem, placering, plassering,
      forvaring, forrad, sted, miejsce, lokalizacja, umisteni, sijainti, paikka, wo, ou, dove, donde, waar,
      場所, 保管場所, 置き場所, 設置場所, 位置, 存放位置, 地点, 위치, место`,
    `site, building, gebaude, haus, batiment, edificio, gebouw, floor, etage, room, raum, zimmer, salle,
      local, sala, stanza, aula, ruimte, lokaal, rack, cabinet, schrank, armoire, armadio, armario, kast,
      skap, regal, hylle, hylde, hylly, etagere, rayon, scaffale, scaffalatura, estanteria, estante, stelling, shelf, fach,
      ripiano, tablette, balda, plank, hylla, case, bin, kiste, caisse, cassa, caja, halle, geschoss,
      stockwerk, koffer, tasche, rayonnage, casier, tiroir, malle, bureau, piano, ufficio, cassetto,
      baule, planta, piso, cajon, maleta, verdieping, zaal, lokale, rek, schap, lade, kist, flightcase, drawer,
      cupboard, locker, box, bag, office, campus`,
  ],
  purchased: [
    `purchased, purchase date, date purchased, purchased on, date of purchase, purchase, bought,
      bought on, date bought, buy date, acquired, date acquired, acquisition date, kaufdatum, gekauft am,
      date d achat, fecha de compra, aankoopdatum, data di acquisto, anschaffungsdatum, aanschafdatum,
      data acquisto, acquis le, achete le, date d acquisition, acquistato, acquistato il, comprato il,
      comprado, adquirido, fecha de adquisicion, gekocht, gekocht op, aangeschaft, data de compra,
      data zakupu, inkopsdatum, ostopaiva, k bt, indk bt, kobsdato,
      購入日, 取得日, 购买日期, 구입일, дата покупки`,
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
      observaciones, comentarios, faults, defects, damage, hinweis, hinweise, anmerkung, anmerkungen,
      kommentar, kommentare, mangel, besonderheiten, remarque, observation, observations, osservazioni,
      annotazioni, commenti, notitie, notities, toelichting, bijzonderheden, observacoes, anteckning,
      anmarkning, merknad, merknader, huomautukset, huom, uwagi, poznamka,
      備考, メモ, 备注, 비고, примечание, примечания`,
    `condition, label, status, zustand, etat, stato, estado, conservazione, staat, skick, stan, 状態, 状态`,
  ],
  skip: [
    `id, #, no, pos, line, item no, item number, item #, asset #, asset no, asset number, asset id,
      asset tag, tag, tags, sku, code, barcode, codes, qr code, upc, sortly id, entry type, unit,
      min level, max level, photo, photos, photo urls, image, picture, display picture url,
      document attachments, kind, kit name, vendor, supplier, purchased from, where purchased, store,
      retailer, subgroup, sub group, subcategory, sub category, owner, assigned to,
      custodian, weight, retire, retired on, days, tage, jours, giorni, dias, gewicht, poids, peso,
      volume, country, country of origin, herkunft,
      s no, sr no, sl no, nr, cod, codigo, codice, ref, reference, referenz, n, day rate, daily rate,
      rental price, rental rate, rate, price per day, week rate, hire rate, hire price, tagespreis,
      tagesmiete, mietpreis, deposit, kaution, discount, vat, tax, currency, year, age, link, url, website, flag,
      rental/sales, rental /sales price, residual value, book value, depreciated value, salvage value,
      location #, location identification number, retire comments, reason for retiring, transaction note,
      location of purchase, signed out to, container type, kostenstelle, lieferant, fournisseur,
      fornitore, proveedor, leverancier, eigentumer, baujahr, nutzungsdauer,
      番号, 管理番号, 编号`,
  ],
};

/** Parts of words, in the languages of the lists above. German and Dutch join them: "Kaufpreis", "aankoopdatum". */
const BOUGHT =
  'purchas|bought|got\\b|acq|gekauft|kauf|angeschafft|anschaff|beschaff|achat|achete|compra|adqui|aankoop|aanschaf|gekocht|inkop|kopt|anskaf|zakup|nakup';
const PRICE =
  'value|price|cost|worth|amount|wert|preis|kosten|betrag|valeur|prix|cout|montant|valor|precio|coste|importe|valore|prezzo|costo|importo|waarde|prijs|bedrag|preco|pris|cena';
const DATE = 'date|datum|dat|fecha|data|dato|when| am';
const RENTED = 'hire|rental|rent|diaria|tagessatz|miet[a-z]*|leih[a-z]*|huur[a-z]*|noleggio|alquiler|aluguer';
/** A number after one of these identifies an article or an inventory entry, not one device. */
const ENTRY =
  'art(?:ikel|icle|iculo|icolo|igo)?|item|inv(?:ent(?:ar(?:is|io|y)?|ory|aire)?)?|asset|stock|order|bestell|product|control|ctrl|invoice|accession|mfr|mfg|manufacturer|supplier|vendor|part|lot|catalog(?:ue)?|po|tag';
const NUMBER = 'no|nos|nr|num|numm?er|number|numero|code|id|ref|#';

const RATE = new RegExp(
  '\\b(?:day|daily|weekly|week) (?:rate|price|charge|cost)s?\\b' +
    '|(?:/ ?| (?:per|pro|par|por|al) |\\b(?:vk|price|preis|prix|precio|prezzo|prijs|tarif|tarifa|tariffa|tarief|\\d) )(?:day|week|tag|woche|jour|semaine|dia|semana|dag|giorno|dzien|doba|den|dygn)\\b',
);
const RENTAL = new RegExp(`${RATE.source}|\\b(?:${RENTED})\\b|\\b(?:prix|tarif) (?:de )?location\\b`);

const DURATION =
  /^(?:(?:no|number|nb|nbre|anzahl|n) (?:of |de |di )?)?(?:days?|weeks?|tage|wochen|jours?|semaines|giorni|gg|dias?|semanas|dagen|dage|dagar)$/;

/**
 * Tried in order on headings that are in no list, so specific rules come before general ones. A text stands for all
 * headings that hold one of its words. "*" stands for any letters.
 */
const WORD_RULES = (
  [
    [`photo*, image*, picture*, barcode*, qr*, url*, attachment*`, 'skip', 0],
    [/\bsub ?folder/, 'folder', 2],
    [/\bsub ?(?:group|categor)/, 'skip', 0],
    [
      `serial*, s/n, s/no, n/s, ser no, ser nr, serien*, serie n, serie nr, de serie, di serie, serij*, seryj*, sarjan*`,
      'serial',
      0,
    ],
    [new RegExp(`\\b(?:${ENTRY}) ?(?:${NUMBER})(?![a-z])`), 'skip', 0],
    [new RegExp(`\\b(?:${NUMBER}|n)(?: d| de| di)? (?:${ENTRY})\\b`), 'skip', 0],
    [RENTAL, 'skip', 0],
    [`purchased from, purchased at, bought from, bought at, where bought, purchase order`, 'skip', 0],
    [
      /\b(?:last|letzt|dern|ultim|laatste|senaste)[a-z]* (?:service|maint|mant|manu|wart|onderhoud|entretien|[ck]alibr|check|[ck]ontr|pruf|revis|keur)/,
      'lastService',
      0,
    ],
    [/\bservice (?:every|interval)/, 'serviceEvery', 0],
    [`warranty*, garanti*, garanzia`, 'warranty', 0],
    [`firmware`, 'firmware', 0],
    [new RegExp(`\\b(?:${BOUGHT}).*(?:${DATE})\\b|\\b(?:${DATE})\\b.*\\b(?:${BOUGHT})`), 'purchased', 0],
    [`total, totaal, gesamt, extended`, 'total', 0],
    [`residual, book, depreciated, salvage, restwert, buchwert, restwaarde, boekwaarde`, 'skip', 0],
    [
      `replacement, repl, reposicion, remplacement, sostituzione, vervanging, insured value, insured sum, insured amount, insurance value, wiederbeschaffung*, neuwert,
        versicherungswert, versicherungssumme, de remplacement, a neuf, de reposicion, di sostituzione, assicurato,
        nieuwwaarde, vervangingswaarde`,
      'value',
      0,
    ],
    [new RegExp(`\\b(?:${BOUGHT}|paid|original).*(?:${PRICE})\\b`), 'value', 2],
    [new RegExp(`\\b(?:${PRICE})(?: d| de| di)? (?:achat|acq|compra)`), 'value', 2],
    [new RegExp(`(?:${PRICE})\\b`), 'value', 1],
    [new RegExp(`\\b(?:${BOUGHT})`), 'purchased', 1],
    [/^(?:when|wann|quand|cuando|quando|wanneer)$/, 'purchased', 1],
    [
      `qty, quantit*, number of, no of, no off, how many, wie viele, combien, quanti, cuantos,
        hoeveel, anz, anzahl, nb, nbre, nombre de, cant, cantidad, aantal, aant, nbr, zahl, antal, ilosc, pocet`,
      'qty',
      0,
    ],
    [`out, needed, required, ordered`, 'qty', 2],
    // "Number held".
    [/^(?:number|no) [a-z]+/, 'qty', 1],
    [
      `location, where, wo, ou, dove, donde, waar, stored, storage, stockage, standort, lager*, lieu, emplacement, localis*, localiz*, ubica*,
        locatie, magaz*, aufbew*, gelagert, verstaut, range, rangee, stocke, conserve, guardad*, custodit*, trova, bewaard, opgeslagen, einbauort, einsatzort, ablageort, aufstell*,
        opgeborgen, plats, placering, miejsce, misto`,
      'location',
      0,
    ],
    [
      `building, bldg, room, rm, floor, cabinet, cupboard, drawer, rack, shelf, bin, bay, loc, *raum, *regal`,
      'location',
      1,
    ],
    [/\bcase$/, 'location', 1],
    [`categor*`, 'category', 0],
    [`folder`, 'folder', 0],
    [`model, mdl`, 'model', 0],
    [`brand, manufacturer, make, hersteller, marke, marque, marca, merk`, 'make', 0],
    [`note, notes, comment*, remark*, bemerk*, anmerk*, remarq*, observ*, opmerk*, anmark*`, 'notes', 0],
    [/\b(?:item|equipment|product|asset) (?:name|description)\b/, 'name', 0],
    [`desc*, *bezeichnung, designation, omschrijving, name`, 'name', 1],
    [`type`, 'category', 1],
  ] satisfies [words: string | RegExp, kind: HeadingKind, rank: number][]
).map(([words, kind, rank]) => ({ pattern: wordPattern(words), kind, rank }));

function wordPattern(words: string | RegExp): RegExp {
  if (typeof words !== 'string') return words;
  return new RegExp(`\\b(?:${wordList(words).join('|').replaceAll('*', '[a-z]*')})\\b`);
}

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
    // The marks of Japanese and Korean letters are not accents.
    .normalize('NFC')
    .replace(/[^a-z0-9#/ー\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Cyrillic}]+/gu, ' ')
    .trim();

/** Looks in the lists only, without the word rules. */
export const listedHeading = (heading: Cell): Heading | undefined => LISTED.get(headKey(heading));

export function headingKind(heading: Cell): Heading | undefined {
  const key = headKey(heading);
  const listed = LISTED.get(key);
  if (listed) return listed;
  const rule = WORD_RULES.find(({ pattern }) => pattern.test(key));
  return rule && { kind: rule.kind, rank: rule.rank, loose: true };
}

/** "Quanity" and "Anzahll" are one letter away from a heading that we know. */
export function misspeltHeading(heading: Cell): Heading | undefined {
  const key = headKey(heading);
  if (key.length < 5) return undefined;
  for (const [known, found] of LISTED) if (isOneLetterApart(key, known)) return found;
  return undefined;
}

function isOneLetterApart(a: string, b: string): boolean {
  if (Math.abs(a.length - b.length) > 1) return false;
  let at = 0;
  while (at < a.length && a[at] === b[at]) at++;
  const [restA, restB] = [a.slice(at), b.slice(at)];
  return (
    restA.slice(1) === restB.slice(1) ||
    restA.slice(1) === restB ||
    restA === restB.slice(1) ||
    // "Seiral"
    (restA.slice(2) === restB.slice(2) && restA[0] === restB[1] && restA[1] === restB[0])
  );
}

/** Judges a heading such as "Hersteller / Marke" by its single words, when `headingKind` doesn't know it. */
export function headingFromWords(heading: Cell): Heading | undefined {
  const kinds = headKey(heading)
    .split(/[ /]/)
    .flatMap(word => (word.length > 2 && LISTED.get(word)?.kind) || []);
  // "Equipment status" and "Case weight" tell nothing about the item's name or place.
  const kind = kinds.includes('skip') ? undefined : (kinds.find(known => known !== 'name') ?? kinds[0]);
  return kind && { kind, rank: HEADINGS[kind].length, loose: true };
}

/** "Prices per day", above a list. */
export const isRate = (title: string): boolean => RATE.test(headKey(title));

/** A rental price or its duration: "Day rate", "Mietpreis", "Huurprijs per dag", "Days". */
export const isRentalHeading = (heading: string): boolean =>
  RENTAL.test(headKey(heading)) || DURATION.test(headKey(heading));

export const isRegister = (head: string[] | null): boolean =>
  !!head &&
  REGISTER.every((key, column) => headKey(head[column]) === key) &&
  !head.slice(REGISTER.length).some(Boolean);
