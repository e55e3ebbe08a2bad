/*
 * Boils a timeline down to a few German lines and tells from two such texts whether the cut has
 * changed. timelineSummary flattens the tracks into one list of clips, counts and measures them by
 * kind and by track name, and joins its lines with line breaks. sameCutTwice has no timeline at
 * hand: it reads the length and the number of video clips back out of that text with regular
 * expressions. The labels "Länge:" and "Videoclips:" are therefore a format that both functions
 * share and that has to be changed in both at once.
 */
import { upperMedian } from '@/common/basics'
import { normalizeClipRect } from '@/common/frame'
import { clipEnd, type EditorState, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'

const fixed = (seconds: number) => seconds.toFixed(1)

/** What of the frame a clip fills, in words; null where nothing limits it. */
function partOf({ props }: TimelineClip): { text: string; height: number } | null {
  const rect = normalizeClipRect(props?.clipRect)
  // A rectangle without height counts as no limit, the same as none at all.
  if (!rect || rect.h <= 0) return null
  // The values are percentages of the frame: y 50 and h 50 give "Bildteil 50–100 % der Höhe".
  return { text: `Bildteil ${Math.round(rect.y)}–${Math.round(rect.y + rect.h)} % der Höhe`, height: rect.h }
}

/** A cut in a few lines, for whoever judges it without seeing it. */
export function timelineSummary({ tracks }: Pick<EditorState, 'tracks'>): string {
  // A clip's own type goes before that of its track, and a track without a name gets an empty one,
  // so that the patterns below can be tested on it.
  const all = tracks.flatMap(({ type, name, clips }) =>
    clips.map((clip) => ({ ...clip, kind: clip.type || type, track: name ?? '' })),
  )
  const ofKind = (kind: string) => all.filter((clip) => clip.kind === kind)
  const isNamed = (pattern: RegExp) => (clip: (typeof all)[number]) => pattern.test(clip.track)
  const videos = ofKind('video')
  // Clips without a positive duration still count as video clips, but do not pull down the typical
  // length.
  const lengths = videos.map(({ duration }) => duration).filter((length) => length > 0)
  // Subtitles are known by their track's name alone. Their number is later got by subtraction, so
  // the two text counts add up to all text clips.
  const texts = ofKind('text').filter((clip) => !isNamed(/untertitel/i)(clip))
  const inserts = all.filter((clip) => isNamed(/^inserts/i)(clip) && clip.kind !== 'solid')
  // Without inserts these are Infinity and -Infinity; the line that prints them takes 0 and 0
  // instead.
  const insertEnds = [
    Math.min(...inserts.map(({ start }) => start)),
    Math.max(...inserts.map((clip) => clipEnd(clip))),
  ]
  // The 0 among the clip ends makes an empty timeline "0.0 s" long instead of -Infinity.
  const lines = [
    `Länge: ${fixed(Math.max(0, ...all.map((clip) => clipEnd(clip))))} s`,
    `Videoclips: ${videos.length}${videos.length > 0 ? ` (meist ${fixed(upperMedian(lengths))} s)` : ''}`,
    `Texteinblendungen: ${texts.length}, Untertitelzeilen: ${ofKind('text').length - texts.length}`,
    `Bilder: ${ofKind('image').length}, Tonspuren-Clips: ${ofKind('audio').length}`,
    `Inserts: ${inserts.length} Clips, ${(inserts.length > 0 ? insertEnds : [0, 0]).map(fixed).join('–')} s`,
  ]
  const layout = new Map<string, number>()
  for (const clip of videos.filter(isNamed(/main/i))) {
    const found = partOf(clip)
    // From 90 % of the height on, a clip counts as the whole picture: h 95 gives "ganzes Bild", h
    // 50 names its part.
    const part = found && found.height < 90 ? found.text : 'ganzes Bild'
    layout.set(part, (layout.get(part) ?? 0) + 1)
  }
  if (layout.size > 0) {
    // The empty list makes inserts without a limit vanish in flatMap, and the set names equal
    // parts once.
    const parts = new Set(inserts.flatMap((clip) => partOf(clip)?.text ?? []))
    const pictures = parts.size > 0 ? `; Bilder (Inserts) im ${[...parts].join(' / ')}` : ''
    const speakers = [...layout].map(([part, count]) => `${count}× ${part}`).join(', ')
    lines.push(`Layout: Sprecher-Clips ${speakers}${pictures}`)
  }
  const words = texts.slice(0, 8).map((clip) => `„${textOf(clip).slice(0, 60)}“`)
  if (words.length > 0) lines.push(`Texte: ${words.join(', ')}`)
  return lines.join('\n')
}

const numberIn = (summary: string | null | undefined, pattern: RegExp) => {
  const found = pattern.exec(summary ?? '')?.[1]
  return found === undefined ? null : Number(found)
}

/** Whether two cuts are as long and have as many clips: then another wave brings nothing new. */
export function sameCutTwice(before: string | null | undefined, after: string | null | undefined): boolean {
  const [a, b] = [before, after].map((summary) => numberIn(summary, /Länge: ([\d.]+) s/))
  // 30.0 s and 31.5 s are still the same length, 30.0 s and 33.0 s are not. A summary without a
  // length never counts as the same cut.
  if (a === null || b === null || Math.abs(a! - b!) > 2) return false
  const [one, other] = [before, after].map((summary) => numberIn(summary, /Videoclips: (\d+)/))
  // Where a clip count cannot be read, the length alone has decided.
  return one === null || other === null || one === other
}
