import { padded } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import {
  clipName,
  fileNameOf,
  type InterchangeProject,
  inPointOf,
  pictureTracks,
  rateOf,
  shownClips,
  sourceOf,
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

const isDropFrame = (fps: number) => Math.abs(fps - 29.97) < 0.05 || Math.abs(fps - 59.94) < 0.1

/** The film's main track as an edit decision list in the form CMX 3600. */
export function exportEDL({ tracks, media, fps, projectName }: InterchangeProject): string {
  const rate = wholeRate(fps)
  const lines = [
    `TITLE: ${(projectName || 'Untitled').replace(/[^ -~]/g, '_')}`,
    `FCM: ${isDropFrame(fps) ? 'DROP FRAME' : 'NON-DROP FRAME'}`,
    '',
  ]
  const [track] = pictureTracks(tracks)
  for (const [index, clip] of (track ? shownClips(track) : []).entries()) {
    const source = sourceOf(clip, media)
    const file = source && fileNameOf(source)
    const reel = reelOf(file)
    const from = inPointOf(clip)
    const times = [from, from + clip.duration, clip.start, clip.start + clip.duration]
    const number = padded(Math.min(MOST_EVENTS, index + 1), 3)
    const event = [number, reel, 'V   ', editOf(clip, rate), ...times.map((time) => timecode(time, rate))]
    lines.push(event.join(' '))
    if (file) lines.push(`* FROM CLIP NAME: ${file}`)
    const name = clipName(clip)
    if (name && name !== file) lines.push(`* CLIP NAME: ${name}`)
    const speed = rateOf(clip)
    if (speed !== 1)
      lines.push(`M2   ${reel}       ${(rate * speed).toFixed(2)}${' '.repeat(22)}${timecode(from, rate)}`)
    lines.push('')
  }
  return lines.join('\r\n')
}
