/** Two bytes without parity, as much as line 21 carries in one picture. */
export type BytePair = readonly [number, number]

const MOST_CHARACTERS = 32
const MOST_ROWS = 4

/** Signs that stand in place of others of the usual seven bits. */
const OWN_PLACES: Readonly<Record<string, number>> = {
  á: 0x2a,
  é: 0x5c,
  í: 0x5e,
  ó: 0x5f,
  ú: 0x60,
  ç: 0x7b,
  '÷': 0x7c,
  Ñ: 0x7d,
  ñ: 0x7e,
}
const OCCUPIED = new Set('*\\^_`{|}~')

/** Further signs have two bytes of their own, from 0x20 on; the blanks in the first list are none of them. */
const SPECIAL = `${' '.repeat(16)}®°½¿™¢£♪à èâêîôû`
const EXTENDED = [
  [0x12, "ÁÉÓÚÜü‘¡*'—©℠•“”ÀÂÇÈÊËëÎÏïÔÙùÛ«»"],
  [0x13, 'ÃãÍÌìÒòÕõ{}\\^_|~ÄäÖöß¥¤¦ÅåØø┌┐└┘'],
] as const

const basicByte = (sign: string): number | undefined =>
  OWN_PLACES[sign] ?? (/^[ -~]$/.test(sign) && !OCCUPIED.has(sign) ? sign.charCodeAt(0) : undefined)

function specialPair(sign: string): BytePair | undefined {
  const at = sign === ' ' ? -1 : SPECIAL.indexOf(sign)
  return at < 0 ? undefined : [0x11, 0x20 + at]
}

function extendedPair(sign: string): BytePair | undefined {
  const row = EXTENDED.find(([, signs]) => signs.includes(sign))
  return row && [row[0], 0x20 + row[1].indexOf(sign)]
}

const isKnown = (sign: string) => Boolean(basicByte(sign) ?? specialPair(sign) ?? extendedPair(sign))

/** "ş" is "s" to whoever has no better sign. */
export const withoutMarks = (sign: string) => sign.normalize('NFD').replace(/\p{M}/gu, '')

/** What says the same in signs that line 21 has. */
const LIKE: readonly [RegExp, string][] = [
  [/[^\S\n]/g, ' '],
  [/[„“”‟]/g, '"'],
  [/[‚‘’‛´`]/g, "'"],
  [/[‐-―−]/g, '-'],
  [/…/g, '...'],
  [/€/g, 'EUR'],
  [/œ/g, 'oe'],
  [/Œ/g, 'OE'],
  [/[♩♫♬]/g, '♪'],
  [/\p{Cf}|\ufe0f/gu, ''],
]

export const UNKNOWN = '?'

export const likely = (text: string) =>
  LIKE.reduce((next, [sign, instead]) => next.replace(sign, instead), text.normalize('NFC'))

const knownSign = (sign: string) => [sign, withoutMarks(sign)].find((one) => [...one].every(isKnown))

const plainText = (text: string) =>
  [...likely(text)].map((sign) => (sign === '\n' ? sign : (knownSign(sign) ?? UNKNOWN))).join('')

/** The signs of a text that line 21 has no likeness of. */
export const unknownSigns = (text: string): string[] =>
  [...likely(text)].filter((sign) => sign !== '\n' && knownSign(sign) === undefined)

/** Lines that are no longer than a television's. */
export function wrapped(text: string, columns: number): string[] {
  const rows: string[] = []
  for (const line of text.split(/\r?\n/)) {
    let row = ''
    for (const word of line.split(' ').filter(Boolean)) {
      if (row && row.length + 1 + word.length > columns) {
        rows.push(row)
        row = ''
      }
      row = row ? `${row} ${word}` : word
      // A word longer than a row goes on in the next one.
      for (; row.length > columns; row = row.slice(columns)) rows.push(row.slice(0, columns))
    }
    if (row) rows.push(row)
  }
  return rows
}

/** The text in rows that a television can show; `left` is what no row has room for. */
export function sccRows(text: string): { rows: string[]; left: string } {
  const rows = wrapped(plainText(text), MOST_CHARACTERS)
  return { rows: rows.slice(0, MOST_ROWS), left: rows.slice(MOST_ROWS).join(' ') }
}

/** A row as it is sent. Old televisions show the sign before an extended one, newer ones put that in its place. */
export function bytesOf(row: string): BytePair[] {
  const pairs: BytePair[] = []
  let first: number | null = null
  const flush = () => {
    if (first !== null) pairs.push([first, 0])
    first = null
  }
  const add = (byte: number) => {
    if (first === null) first = byte
    else {
      pairs.push([first, byte])
      first = null
    }
  }
  for (const sign of row) {
    const own = basicByte(sign)
    if (own !== undefined) {
      add(own)
      continue
    }
    const special = specialPair(sign)
    if (!special) add(basicByte(withoutMarks(sign).slice(0, 1)) ?? (sign === 'ß' ? 0x73 : 0x20))
    flush()
    const pair = special ?? extendedPair(sign)!
    pairs.push(pair, pair)
  }
  flush()
  return pairs
}
