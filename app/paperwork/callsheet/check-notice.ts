/** Ends every call sheet. It has a module of its own so that a public page can show it without loading the store. */
export const CHECK_NOTICE =
  'The times, places, weather, sun times and emergency details here were entered or chosen by the producer. Zarn has not checked them and they may be out of date. Confirm with the producer.';
