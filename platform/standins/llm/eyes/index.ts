/*
 * Answers questions about pictures in place of a vision model, by measuring the pictures and
 * letting a judge from the caller rate what was measured. The property names in the requested
 * schema decide the kind of answer: an empty order without pictures, boxes, the best frame, or
 * else one row of numbers for each candidate. Prompt, pictures and schema all come from a single
 * request, and nothing is kept between requests.
 */
import type { ChatRequest, ScriptEntry } from '../script'
import { look, pixelsOf, type Sight, tilesOf } from './picture'

export type { Sight } from './picture'

/** What the model thinks of what it sees; all that is left out speaks neither for nor against it. */
export interface Verdict {
  shows: string
  fit: number
  matches_subject?: number
  talking?: number
  repeats?: number
  named?: number
  text_words?: number
  shows_item?: number
}

interface Schema {
  properties?: Record<string, Schema>
  minItems?: number
}

/**
 * The rows carry no names, so this order is what the reader of an answer relies on.
 */
const FIELDS = ['shows', 'fit', 'matches_subject', 'talking', 'repeats', 'named', 'text_words']

/**
 * Laid under the judge's verdict, whose own values win; a field that neither sets becomes 0.
 */
const USUAL: Omit<Verdict, 'shows' | 'fit'> = { matches_subject: 5, named: 1 }

/** How many pictures belong to a candidate, as the question says it. */
const picturesOf = (prompt: string, key: string) =>
  Number(new RegExp(`^${key}: (\\d+) frames`, 'm').exec(prompt)?.[1] ?? 1)

function sightsOf(prompt: string, images: readonly string[], keys: readonly string[]): Sight[][] {
  const pictures = images.map(pixelsOf)
  if (prompt.includes('contact sheet')) return tilesOf(pictures)
  // Pictures are dealt out in the order of the keys. If the prompt says "a: 3 frames" and nothing
  // of b, then a gets the first three and b the fourth.
  let from = 0
  return keys.map((key) => {
    const own = pictures.slice(from, from + picturesOf(prompt, key))
    from += own.length
    return own.map((picture) => look(picture))
  })
}

/** A model that orders nothing by words, and judges pictures by what is really on them. */
export const seeing =
  (judge: (seen: Sight, prompt: string) => Verdict): ScriptEntry =>
  ({ messages, format }: ChatRequest) => {
    // Earlier messages of the conversation play no part.
    const { content, images = [] } = messages.at(-1) as { content?: string; images?: string[] }
    const prompt = String(content)
    const properties = (format as Schema | undefined)?.properties ?? {}
    const keys = Object.keys(properties)
    const say = (answer: unknown) => ({ text: JSON.stringify(answer) })
    if (images.length === 0) {
      const order = { order: [], why: '' }
      return say('order' in properties ? order : Object.fromEntries(keys.map((key) => [key, order])))
    }
    if ('subject_box' in properties) {
      const { logo } = look(pixelsOf(images[0]!))
      const boxes = { subject_box: [], keep_box: [], text_box: [], marks: logo ? [logo] : [] }
      return say({ ...boxes, graphic: false, text_words: 0 })
    }
    // A candidate counts as much as its worst picture: fits of 4, 2 and 5 give the verdict with 2.
    // The list must not be empty.
    const weakest = (sights: readonly Sight[]) =>
      sights.map((seen) => judge(seen, prompt)).sort((a, b) => a.fit - b.fit)[0]!
    if ('frame' in properties) {
      const fits = tilesOf(images.map(pixelsOf)).map(weakest)
      // Among equals the earliest stays, and frames count from 1: fits of 3, 5 and 5 give frame 2.
      const best = fits.reduce((top, one) => (one.fit > top.fit ? one : top))
      return say({ shows: best.shows, frame: fits.indexOf(best) + 1, fits: best.fit })
    }
    const sights = sightsOf(prompt, images, keys)
    const rows = keys.flatMap((key, at) => {
      const seen = sights[at]
      // A candidate without pictures is left out of the answer instead of getting zeros.
      if (!seen?.length) return []
      const verdict: Record<string, unknown> = { ...USUAL, ...weakest(seen) }
      // Nine items mean the seven fields, `shows_item` and the closing flag for a logo; any other
      // length gets the row of eight.
      const fields = properties[key]!.minItems === FIELDS.length + 2 ? [...FIELDS, 'shows_item'] : FIELDS
      return [[key, [...fields.map((field) => verdict[field] ?? 0), seen.some(({ logo }) => logo) ? 1 : 0]]]
    })
    return say(Object.fromEntries(rows))
  }
