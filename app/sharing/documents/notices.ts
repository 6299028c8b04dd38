/** Anyone can write any name into a link, so every view of a shared shoot says so. */
export const UNCONFIRMED_SENDER =
  'Zarn cannot confirm who made this link, and it is a copy from when it was sent: if something looks wrong or plans may have changed, check with the producer.';
