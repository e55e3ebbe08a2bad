/*
 * Turns the loosely typed answer of the gateway into German prompt text, a caption style and a
 * word for the music. Each field is read through a helper that tolerates missing or wrong values,
 * and a line without a value is left out. referenceStructureText puts the film's form, parts, pace
 * and draft in front of what was said in the attached videos.
 */
import { isRecord, recordIn, recordsIn, textIn, withComma } from '@/common/basics'
import type { SubtitleStyle } from '@/common/captions'
import { type Said, saidText } from './said'

type Loose = Record<string, unknown>

/**
 * Zero, negative numbers, NaN and text all become 0, which the callers take as "not known".
 */
const numberIn = (value: unknown): number => (typeof value === 'number' && value > 0 ? value : 0)

/** How a film is built, as the gateway tells it. */
export type ToldStructure = Loose

function formLines(script: ToldStructure): string[] {
  const type = recordIn(script.video_type)
  const concept = recordIn(script.reference_concept)
  const kind = [textIn(type.form), textIn(type.type) || textIn(type.kind)].filter(Boolean).join(', ')
  const format = textIn(concept.format)
  const form = textIn(concept.summary_form) || textIn(concept.pattern)
  return [kind && `- Art: ${kind}`, format && `- Format: ${format}`, form && `- Aufbau: ${form}`].filter(
    Boolean,
  )
}

function partLines(script: ToldStructure): string[] {
  const parts = recordsIn(script.parts).map((part, index) => {
    // Rounded before the check: 3.4 gives "(3 s)", while 0.4 becomes 0 and the bracket is dropped.
    const seconds = Math.round(numberIn(part.seconds))
    const about = textIn(part.about)
    return `  ${index + 1}. ${textIn(part.job) || 'Teil'}${seconds > 0 ? ` (${seconds} s)` : ''}${about && ` — ${about}`}`
  })
  return parts.length > 0 ? ['- Teile, in dieser Reihenfolge:', ...parts] : []
}

function draftLines(script: ToldStructure): string[] {
  const lines = recordsIn(script.lines).flatMap(({ text }) => (textIn(text) ? [`  „${textIn(text)}“`] : []))
  return lines.length > 0
    ? ['- Ein Entwurf des gesprochenen Texts in dieser Form (als Vorlage für Aufbau und Länge):', ...lines]
    : []
}

/** What whoever writes the script learns of the videos that the user has attached. */
export function referenceStructureText({
  script,
  said,
}: {
  script: ToldStructure | null
  said: readonly Said[]
}): string {
  // Cuts per second are told as seconds per cut: 0.4 gives 1 / 0.4, written "2,5 s". At 0 the line
  // is dropped, which also avoids dividing by zero.
  const cuts = numberIn(recordIn(script?.generation).cuts_per_sec)
  const structure = script
    ? [
        'WIE DAS REFERENZVIDEO GEBAUT IST (so wird auch dieses Video gebaut):',
        ...formLines(script),
        ...partLines(script),
        ...(cuts > 0 ? [`- Schnitttempo: ein Schnitt etwa alle ${withComma(1 / cuts, 1)} s`] : []),
        ...draftLines(script),
      ].join('\n')
    : ''
  const words = saidText(said)
  const matter =
    words &&
    `STOFF AUS DEN ANGEHÄNGTEN VIDEOS (davon handelt dieses Video; jede Szene wird neu erzeugt, nichts davon wird hineingeschnitten):\n${words}`
  return [structure, matter].filter(Boolean).join('\n\n')
}

/**
 * Several words share one place; the middle is given as a point, half across and half down.
 */
const PLACES: Readonly<Record<string, Pick<SubtitleStyle, 'position' | 'at'>>> = {
  'top-third': { position: 'top' },
  top: { position: 'top' },
  'bottom-third': { position: 'bottom' },
  bottom: { position: 'bottom' },
  'middle-third': { at: { x: 0.5, y: 0.5 } },
  middle: { at: { x: 0.5, y: 0.5 } },
  center: { at: { x: 0.5, y: 0.5 } },
}

export function captionStyleFromReference(generation: unknown): SubtitleStyle {
  const style = recordIn(generation).caption_style
  if (!isRecord(style) || style.enabled === false) return {}
  const source = textIn(style.extracted_color_source)
  // Without a named source, or with the default of a genre, colour, weight, place and words per
  // line are left out. The font hint and the outline don't depend on this.
  const isMeasured = source !== '' && source !== 'genre_default'
  const [color, family] = [textIn(style.color_hex), textIn(style.font_family)]
  const fontFamily = textIn(style.font_family_hint) || (isMeasured ? family : '')
  // A stroke marked as not measured counts as no outline, whatever its number says.
  const width = style.stroke_source === 'not_measured' ? 0 : numberIn(style.stroke_px)
  const wordsPerLine = numberIn(style.max_words_per_line)
  // Lower case to match the keys of PLACES; a word that isn't listed there sets no place.
  const bucket = textIn(style.position_bucket).toLowerCase()
  return {
    ...(fontFamily && { fontFamily }),
    ...(width > 0 && { outline: { width, color: textIn(style.stroke_hex) || '#000000' } }),
    ...(isMeasured && {
      ...(color && { color }),
      ...(/bold|black|heavy/i.test(family) && { bold: true }),
      ...(Object.hasOwn(PLACES, bucket) && PLACES[bucket]),
      ...(wordsPerLine > 0 && { wordsPerLine }),
    }),
  }
}

/** What kind of music lies under a film; empty when it wasn't measured. */
export const musicWordOfGeneration = (generation: unknown): string =>
  textIn(recordIn(recordIn(recordIn(generation).style_measured).music_bed).word)
