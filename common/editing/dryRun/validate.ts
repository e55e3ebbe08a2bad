/*
 * Goes over each track once and gathers findings as sentences, in the order they are met, and
 * counts them by severity at the end. It changes nothing in the project.
 */
import { isNumber } from '@/common/basics'
import type { EditorState } from '@/common/project'
import { overlapsOn } from '../ops/overlaps'

interface TimelineFinding {
  severity: 'error' | 'warning'
  message: string
}

export type Validation = ReturnType<typeof validateTimeline>

/** What is wrong with a timeline, in words for its owner. */
export function validateTimeline({ tracks, media }: Pick<EditorState, 'tracks' | 'media'>) {
  const findings: TimelineFinding[] = []
  const find = (severity: TimelineFinding['severity'], message: string) =>
    findings.push({ severity, message })
  const lengths = new Map(media.map(({ id, duration }) => [id, duration]))
  // One set for all tracks, so an id used again on another track is found too.
  const seen = new Set<string>()
  for (const track of tracks) {
    for (const clip of track.clips) {
      const name = `Clip „${clip.title || clip.id}“`
      if (seen.has(clip.id)) find('error', `${name} gibt es zweimal mit derselben Kennung.`)
      seen.add(clip.id)
      if (!isNumber(clip.start) || clip.start < 0 || !isNumber(clip.duration) || clip.duration <= 0)
        find('error', `${name} hat keine gültige Zeit.`)
      if (!clip.mediaId) continue
      const length = lengths.get(clip.mediaId)
      // A medium may be listed without a duration, so has() tells it from one that is gone. With
      // no length, or 0, the end is not checked. For a length of 10 an outPoint of 10.04 passes
      // and 10.06 warns.
      if (!lengths.has(clip.mediaId)) find('warning', `${name} hat kein Medium mehr im Projekt.`)
      else if (length && clip.type !== 'image' && (clip.outPoint ?? 0) > length + 0.05)
        find('warning', `${name} reicht über das Ende seines Mediums hinaus.`)
    }
    for (const [one, other] of overlapsOn(track.clips))
      find(
        'error',
        `Auf Spur „${track.name}“ liegen „${one.title || one.id}“ und „${other.title || other.id}“ übereinander.`,
      )
  }
  const errorCount = findings.filter(({ severity }) => severity === 'error').length
  return { errorCount, warningCount: findings.length - errorCount, findings }
}
