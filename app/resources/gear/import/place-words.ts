/** Words for the places, bags and cases in which people keep their kit. */

/** German, Dutch and Swedish names of places end in these: "Staufach", "Geluidstas", "Kameraväska". */
const ENDINGS =
  'raum|fach|lager|keller|regal|schrank|koffer|tasche|wagen|kiste|rucksack|case|ruimte|kast|kist|tas|kelder|zolder|rugzak|koffer|bag|koffert|sekk|väska|låda|skåp|hylla|förråd|taske|skab|reol|veske|skap';
const WORDS =
  `office|studio|gallery|foyer|lobby|auditorium|classroom|lab|balcony|depot|van|truck|car|trunk|boot|garage|store|storage|storeroom|stores|warehouse|lock-?up|home|house|attic|basement|cellar|loft|shed|barn|workshop|shelf|shelves|rack|room|suite|hall|kitchen|cupboard|closet|wardrobe|cabinet|locker|drawer|desk|bench|container|bag|backpack|rucksack|holdall|suitcase|trolley|pouch|box|crate|bin|bay|tote|case|pelican|peli|nanuk|flight ?case|` +
  `büro|karton|auto|regie|bus|kofferraum|werkstatt|halle|garage|` +
  `bureau|armoire|réserve|dépôt|magasin|étagère|salle|placard|tiroir|sac|sacoche|valise|malle|caisse|coffre|camion|camionnette|voiture|atelier|cave|grenier|flycase|` +
  `oficina|almacén|estudio|furgoneta|furgo|armario|estante|estantería|cajón|sala|maleta|maletín|mochila|bolsa|bolso|caja|baúl|maletero|cabina|coche|taller|sótano|trastero|` +
  `ufficio|magazzino|furgone|armadio|scaffale|ripiano|cassetto|borsa|zaino|valigia|valigetta|baule|cassa|macchina|cantina|soffitta|` +
  `kantoor|magazijn|schuur|lade|plank|rek|doos|krat|auto|werkplaats|` +
  `escritório|armazém|carrinha|armário|prateleira|gaveta|mala|saco|carro|bagageira|` +
  `plecak|walizka|torba|skrzynia|szafa|półka|samochód|magazyn|biuro|piwnica|garaż|skrzynka|` +
  `kontor|lager|ryggsäck|bil|bilen|batoh|kufr|taška|skříň|sklad`;
/** Scripts that don't separate words. */
const UNSEPARATED =
  /[棚庫室]|バッグ|ケース|ボックス|リュック|スタジオ|事務所|オフィス|車|自宅|ロッカー|仓|柜|箱|包|상자|가방|창고/;

const PLACE = new RegExp(`(?<!\\p{L})(?!sand)(?:\\p{L}*(?:${ENDINGS})|${WORDS})(?!\\p{L})`, 'iu');
const LONGEST_PLACE = 40;

/** "Studio extras" and "Van tools" are things. */
const THINGS = /(?<!\p{L})(?:studio|office|van|truck|car|house|home) (?:\p{L}+ )?(\p{L}{3,})s$/iu;

export function placeIn(text: string): boolean {
  if (text.length > LONGEST_PLACE) return false;
  const [, thing] = THINGS.exec(text) ?? [];
  return (PLACE.test(text) && (!thing || PLACE.test(thing))) || UNSEPARATED.test(text);
}
