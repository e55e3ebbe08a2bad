/**
 * Decimal gigabytes with a German comma: 1,530,000,000 bytes read "1,5 GB".
 */
export const gigabytes = (bytes: number) =>
  `${(bytes / 1e9).toLocaleString('de-DE', { maximumFractionDigits: 1 })} GB`
