const pattern = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d)(?::(\d\d)(?:[.,](\d+))?)?(Z|[+-]\d\d(?::?\d\d)?)?)?$/i;

/**
 * An ISO-8601 date with or without a time; null for everything else. `Date` alone would also take "1" or the
 * thirtieth of February. Without a zone the time is the device's own, for a bare date too.
 */
export function parseIsoDate(text: string): Date | null {
  const parts = pattern.exec(text.trim());
  if (!parts) return null;
  const [, date, clock = '00:00', second = '00', fraction = '', zone = ''] = parts;
  const wallTime = `${date}T${clock}:${second}.${fraction.slice(0, 3).padEnd(3, '0')}`;
  const rolledOver = readDate(`${wallTime}Z`)?.toISOString() !== `${wallTime}Z`;
  return rolledOver ? null : readDate(wallTime + fullZone(zone));
}

/** "+02" and "+0200" are as good as "+02:00", but `Date` knows only the last. */
function fullZone(zone: string): string {
  if (zone.length < 3) return zone.toUpperCase();
  return `${zone.slice(0, 3)}:${zone.slice(3).replace(':', '') || '00'}`;
}

function readDate(text: string): Date | null {
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? null : date;
}
