const BULLETS =
  /^(?:[-*•·+>|◦‣▪♪♫]\s*|\p{Extended_Pictographic}\ufe0f?\s*|\(?(?:\d{1,3}|[a-z](?=\)))\s*(?:[.)]{1,2}\s+|\|\s*)|\[[ x]?\]\s*)+/iu
const WRAPS = ['_', '*', '|']
/** What somebody wrote beside it. */
const REMARK = /\s+(?:#|\/\/)\s+[^"{}]*$/

/** One way to write blanks, dashes, quotes and colons, for whatever is read or compared. */
export const cleaned = (text: string): string =>
  text
    .normalize('NFC')
    .replace(/[\u200b-\u200f\u2060\ufeff]/g, '')
    .replace(/\*\*|```(?:json)?/gi, '')
    .replace(/\s*(?:-{1,2}>|=>|→)\s*/g, ' → ')
    .replace(/\s*(?:[—―⸺]|(?<!-)--(?!-))\s*/g, ' — ')
    .replace(/[‐‑‒–−﹣－]/g, '-')
    .replace(/[“”„‟«»`]/g, '"')
    .replace(/[‚‘’‛]/g, "'")
    // Those that stand around words, not the one in "Ada's".
    .replace(/(?<![\p{L}\d])'([^']+)'(?![\p{L}\d])/gu, '"$1"')
    .replace(/[：∶]/g, ':')
    .replace(/\s+/g, ' ')
    .trim()

function unwrapped(text: string): string {
  // No line of a plan begins with a quote; the last one belongs to it.
  if (text.startsWith('"')) return text.replace(text.split('"').length % 2 ? /^"|"$/g : /^"/, '').trim()
  const mark = WRAPS.find((one) => text.length > 2 && text.startsWith(one) && text.endsWith(one))
  return mark && !text.slice(1, -1).includes(mark) ? text.slice(1, -1).trim() : text
}

/** A line without what people and language models put around it: bullets, numbers, marks of emphasis, a full stop. */
export const cleanedLine = (line: string): string =>
  unwrapped(unwrapped(cleaned(line)).replace(BULLETS, ''))
    .replace(/^_([^_]+)_(?=\s*[:[])/, '$1')
    .replace(REMARK, '')
    .replace(/[\s.,;|]+$/, '')
