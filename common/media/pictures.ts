/** What the bytes of a picture are, whatever its address or its server says. */
export type PictureKind = 'png' | 'jpeg' | 'gif' | 'webp' | 'bmp' | 'avif' | 'heic' | 'svg' | 'unknown'

export const PICTURE_TYPES: Readonly<Record<Exclude<PictureKind, 'unknown'>, string>> = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  avif: 'image/avif',
  heic: 'image/heic',
  svg: 'image/svg+xml',
}

const AVIF = new Set(['avif', 'avis'])
const HEIC = new Set(['heic', 'heix', 'heim', 'heis', 'hevc', 'hevx', 'mif1', 'msf1'])
const HEAD_BYTES = 1024

/**
 * Expects text that is already trimmed and in lower case. After an XML declaration the tag must
 * still come within the decoded head.
 */
const isSvg = (text: string) =>
  /^(<svg|<!doctype svg)/.test(text) || (text.startsWith('<?xml') && text.includes('<svg'))

/**
 * Signatures go before the content type, which decides only when no bytes match, and only for SVG,
 * AVIF and HEIC: unknown bytes served as image/png stay 'unknown'. Short or empty input is fine,
 * as subarray stops at the end.
 */
export function pictureKind(bytes: Uint8Array, contentType = ''): PictureKind {
  const ascii = (from: number, to: number) => String.fromCharCode(...bytes.subarray(from, to))
  if (bytes[0] === 0x89 && ascii(1, 4) === 'PNG') return 'png'
  if (bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff) return 'jpeg'
  if (ascii(0, 4) === 'GIF8') return 'gif'
  if (ascii(0, 4) === 'RIFF' && ascii(8, 12) === 'WEBP') return 'webp'
  if (ascii(0, 2) === 'BM') return 'bmp'
  // The first four bytes are this box's length, so its name starts at 4 and the main brand at 8.
  // Brands listed later aren't read.
  const brand = ascii(4, 8) === 'ftyp' ? ascii(8, 12) : ''
  if (AVIF.has(brand)) return 'avif'
  if (HEIC.has(brand)) return 'heic'
  // The decoder drops a byte-order mark.
  const head = new TextDecoder().decode(bytes.subarray(0, HEAD_BYTES)).trimStart().toLowerCase()
  if (isSvg(head)) return 'svg'
  const type = contentType.toLowerCase()
  if (type.includes('svg')) return 'svg'
  if (type.includes('avif')) return 'avif'
  return /heic|heif/.test(type) ? 'heic' : 'unknown'
}

const WIKIMEDIA_FILE =
  /^(https?:\/\/upload\.wikimedia\.org\/wikipedia\/[^/]+)\/([0-9a-f]\/[0-9a-f]{2})\/([^/?#]+\.(?:svgz?|(tiff?)))(?:[?#].*)?$/i

/** The picture that Wikimedia itself makes of one of its drawings or scans; null for all other addresses. */
export function commonsPictureFor(url: string, width = 960): string | null {
  const [, start, folder, name, scan] = WIKIMEDIA_FILE.exec(url) ?? []
  // For a drawing, a/ab/X.svg becomes thumb/a/ab/X.svg/960px-X.svg.png. Only TIFF names fill the
  // last group and get a JPEG of page one. Without a match name is undefined, so null is returned.
  const file = scan ? `lossy-page1-${width}px-${name}.jpg` : `${width}px-${name}.png`
  return name ? `${start}/thumb/${folder}/${name}/${file}` : null
}
