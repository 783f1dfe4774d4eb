/**
 * Sets and returns the zone in which it is noon now, so that no test meets midnight unless it moves the
 * clock. Kept in the environment, since every worker process calls it again; a zone named there is taken.
 */
export function liveAtNoon(): string {
  const hoursPastNoon = new Date().getUTCHours() - 12
  process.env.TEST_ZONE ??= `Etc/GMT${hoursPastNoon < 0 ? '' : '+'}${hoursPastNoon}`
  process.env.TZ = process.env.TEST_ZONE
  return process.env.TEST_ZONE
}
