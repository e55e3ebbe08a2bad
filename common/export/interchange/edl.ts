import { padded } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import { soundsApart } from './prepare'
import {
  clipName,
  type InterchangeProject,
  inPointOf,
  pictureTracks,
  rateOf,
  shownClips,
  sourceNameOf,
  wholeRate,
} from './source'

const MOST_EVENTS = 999

function timecode(time: number, rate: number): string {
  const frames = Math.round(Math.max(0, Number.isFinite(time) ? time : 0) * rate)
  const seconds = Math.floor(frames / rate)
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60, frames % rate]
  return parts.map((part) => padded(part)).join(':')
}

const reelOf = (file: string | null) =>
  (
    (file ?? '')
      .replace(/\.[^.]*$/, '')
      .replace(/[^a-z\d]/gi, '')
      .toUpperCase()
      .slice(0, 8) || 'AX'
  ).padEnd(8)

/** How a clip follows the one before it. */
function editOf({ transitionIn, transition }: TimelineClip, rate: number): string {
  const { type = '', duration = 0 } = transitionIn ?? transition ?? {}
  const frames = padded(Math.round(duration * rate), 3)
  if (/dissolve|cross|^fade$/i.test(type)) return `D    ${frames}`
  return /wipe/i.test(type) ? `W001 ${frames}` : 'C'.padEnd(9)
}

/** Those of television: 30 and 60 themselves drop none. */
const isDropFrame = (fps: number) => [29.97, 59.94].some((rate) => Math.abs(fps - rate) < 0.01)

/** Lists know four sounds beside each other. */
const MOST_SOUNDS = 4
const soundField = (index: number) => `A${index > 0 ? Math.min(MOST_SOUNDS, index + 1) : ''}`.padEnd(4)

/** The film's main track and everything that is heard, as an edit decision list in the form CMX 3600. */
export function exportEDL(project: InterchangeProject): string {
  const { tracks, media, fps, projectName } = project
  const rate = wholeRate(fps)
  const lines = [
    `TITLE: ${(projectName || 'Untitled').replace(/[^ -~]/g, '_')}`,
    `FCM: ${(project.dropFrame ?? isDropFrame(fps)) ? 'DROP FRAME' : 'NON-DROP FRAME'}`,
    '',
  ]
  const [picture] = pictureTracks(tracks)
  const sounds = [
    ...soundsApart(project),
    ...tracks.filter(({ type, muted }) => type === 'audio' && !muted),
  ].filter(({ clips }) => clips.length > 0)
  const events = [
    ...(picture ? shownClips(picture) : []).map((clip) => ({ clip, field: 'V   ' })),
    ...sounds.flatMap((track, i) => shownClips(track).map((clip) => ({ clip, field: soundField(i) }))),
  ]
  for (const [index, { clip, field }] of events.entries()) {
    const file = sourceNameOf(clip, media)
    const reel = reelOf(file)
    const from = inPointOf(clip)
    const times = [from, from + clip.duration, clip.start, clip.start + clip.duration]
    const number = padded(Math.min(MOST_EVENTS, index + 1), 3)
    const event = [number, reel, field, editOf(clip, rate), ...times.map((time) => timecode(time, rate))]
    lines.push(event.join(' '))
    if (file) lines.push(`* FROM CLIP NAME: ${file}`)
    const name = clipName(clip).replace(/\s+/g, ' ')
    if (name && name !== file) lines.push(`* CLIP NAME: ${name}`)
    const speed = rateOf(clip)
    if (speed !== 1)
      lines.push(`M2   ${reel}       ${(rate * speed).toFixed(2)}${' '.repeat(22)}${timecode(from, rate)}`)
    lines.push('')
  }
  return lines.join('\r\n')
}
