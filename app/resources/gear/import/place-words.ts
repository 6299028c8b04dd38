/** Words for the places, bags and cases in which people keep their kit. */
import { withoutAccents } from './cell-text';

/** German, Dutch and Swedish names of places end in these: "Staufach", "Geluidstas", "Kameraväska". */
const ENDINGS =
  'raum|fach|lager|keller|regal|schrank|koffer|tasche|wagen|kiste|rucksack|case|ruimte|kast|kist|tas|kelder|zolder|rugzak|koffer|bag|koffert|sekk|väska|låda|skåp|hylla|förråd|taske|skab|reol|veske|skap';
const WORDS =
  `office|studio|gallery|cabin|deck|stage|control|workroom|bedroom|playroom|clubhouse|foyer|lobby|auditorium|classroom|lab|balcony|depot|van|truck|car|trunk|boot|garage|store|storage|storeroom|stores|warehouse|lock-?up|home|house|attic|basement|cellar|loft|shed|barn|workshop|shelf|shelves|rack|room|suite|hall|kitchen|corner|cupboard|closet|wardrobe|cabinet|locker|drawer|desk|bench|container|bag|backpack|rucksack|holdall|suitcase|trolley|pouch|box|crate|bin|bay|tote|case|pelican|peli|nanuk|flight ?case|` +
  `büro|karton|auto|bus|kofferraum|werkstatt|halle|garage|` +
  `bureau|cabine|plateau|loge|local|chambre|salon|cuisine|palier|entrepôt|armoire|réserve|dépôt|magasin|étagère|salle|placard|tiroir|sac|sacoche|valise|malle|caisse|coffre|camion|camionnette|voiture|atelier|cave|grenier|flycase|` +
  `oficina|almacén|estudio|furgoneta|furgo|armario|estante|estantería|cajón|sala|maleta|maletín|mochila|bolsa|bolso|caja|baúl|maletero|cabina|coche|cabina|plató|aula|despacho|taller|sótano|trastero|` +
  `ufficio|cabina|aula|capannone|stanza|magazzino|furgone|armadio|scaffale|ripiano|cassetto|borsa|zaino|valigia|valigetta|baule|cassa|macchina|cantina|soffitta|` +
  `kantoor|magazijn|schuur|lade|plank|rek|doos|krat|auto|werkplaats|` +
  `escritório|armazém|carrinha|armário|prateleira|gaveta|mala|saco|carro|bagageira|` +
  `plecak|walizka|torba|skrzynia|szafa|półka|samochód|magazyn|biuro|piwnica|garaż|skrzynka|` +
  `kontor|kontoret|lager|ryggsäck|bil|bilen|garage|batoh|kufr|taška|skříň|sklad|police|kancelář|garáž|dílna|` +
  `raktár|iroda|táska|hátizsák|polc|szekrény|depozit|birou|rucsac|geantă|raft|dulap|mașină|skladište|ured|ruksak|torba|polica|ormar|kombi|` +
  `varasto|toimisto|reppu|laukku|hylly|kaappi|autotalli|stuudio|ladu|kapp|ofis|stüdyo|çanta|raf|dolap|araba|` +
  `офис|склад|студия|рюкзак|сумка|кейс|шкаф|полка|машина|гараж|офіс|студія|полиця|шафа|авто`;
/** Scripts that don't separate words. */
const UNSEPARATED =
  /[棚庫室]|バッグ|ケース|ボックス|リュック|スタジオ|事務所|オフィス|車|自宅|ロッカー|仓|柜|箱|包|상자|가방|창고/;

const PLACE = new RegExp(
  `(?<!\\p{L})(?!sand|show)(?:\\p{L}*(?:${withoutAccents(ENDINGS)})|${withoutAccents(WORDS)})(?!\\p{L})`,
  'u',
);
const LONGEST_PLACE = 40;

/** "Studio hire" and "Office equipment" are in no certain place. "Van shelf 2" and "Studio left" are. */
const THING =
  /(?<!\p{L})(?:studio|office|house|home) (?!(?:left|right|top|bottom|front|back|upstairs|downstairs)(?!\p{L}))(\p{L}{4,})/iu;

/** "Caster desk equipment" and "Included in the studio rental" tell what things are for. */
const PURPOSE =
  /(?<!\p{L})(?:(?:equipment|inventory)$|(?:hire|rental|miete|vermietung|verhuur|noleggio|alquiler|aluguer|aluguel)(?!\p{L}))/iu;

export function namesPlace(given: string): boolean {
  // "Boot of the car" is a place, and "Contents of the case" isn't.
  const [text = ''] = given.split(/ of (?:the )?/i);
  if (given.length > LONGEST_PLACE || PURPOSE.test(given)) return false;
  const [, thing] = THING.exec(text) ?? [];
  return (
    (PLACE.test(withoutAccents(text)) && (!thing || PLACE.test(withoutAccents(thing)))) ||
    UNSEPARATED.test(text)
  );
}

/** "Projector cupboard" is where things are. "Bag check before leaving" tells what a list is for. */
export const endsInPlace = (text: string): boolean =>
  namesPlace(text.replace(/\(.*/, '').trim().split(' ').slice(-2).join(' '));
