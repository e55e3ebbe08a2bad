import { lookUp, snakeCase } from '@/common/basics'
import { holdsSounds, isMainTrack } from '@/common/project'
import type { Draft, Effect } from './draft'
import { isYes } from './nothing'
import { makingRoom } from './old'
import { usualTrack } from './parts'
import { isTrackName, momentOf, placeOf } from './pictures'
import type { PlanLine } from './read'
import { unreadable } from './unfit'
import { fileNameIn, recordIn, secondsIn, TIME } from './values'

function recordOf({ raw, rest }: PlanLine): Record<string, unknown> | null {
  if (rest.includes('{')) {
    const record = recordIn(raw, rest)
    if (!record) throw unreadable()
    return record
  }
  return recordIn('', `{${rest}}`)
}

/** A graphic lies over the film, never in its row of clips. */
function pictureTrack(draft: Draft, name: string): string {
  const track = draft.track(name)
  if (track && (isMainTrack(track) || holdsSounds(track))) return 'Inserts'
  return track?.name ?? usualTrack(name) ?? (name || 'Inserts')
}

/** As models also call the settings of captions. */
const ALSO = { color: 'color_hex', font_size: 'font_px', font: 'font_family', background: 'box_hex' }
const settingNamed = (name: string) => lookUp(ALSO, snakeCase(name)) ?? snakeCase(name)
const captionSettings = (record: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [settingNamed(name), value]))

export function captionLine(line: PlanLine, draft: Draft): Effect {
  const record = recordOf(line)
  const track = draft.track('Untertitel')
  return {
    actions: makingRoom(draft, 'caption', { track: track?.hidden ? null : track }),
    requests: { captionRequest: captionSettings(record ?? {}) },
    ...(!record && line.rest && !(isYes(line.rest) && !line.rest.includes('(')) && { left: line.rest }),
  }
}

export function endingLine(line: PlanLine): Effect {
  const [time] = new RegExp(`^${TIME}$`, 'iu').exec(line.rest) ?? []
  const endingRequest = time ? { holdS: secondsIn(time) } : isYes(line.rest) ? {} : recordOf(line)
  if (!endingRequest) throw unreadable()
  return { requests: { endingRequest } }
}

/** Letters of what a graphic shows, by which one without a name is called. */
const LONGEST_NAME = 40

export function graphicLine({ raw, names: [name = ''], rest }: PlanLine, draft: Draft): Effect {
  const place = placeOf(draft, rest)
  const atS = momentOf(draft, place)
  const { length, track } = place
  // "4,90 € at 4 for 3 s"
  const isTrack = !track || isTrackName(draft, track, place.text !== '')
  const text = isTrack ? place.text : [track, place.text].filter(Boolean).join(', ')
  if (atS === undefined || !length || place.unread || (!text && !name)) throw unreadable()
  const [, before = text, style = ''] =
    /^(.*?)[\s,;.(—]*\b(?:style|stil)\s*:\s*(.*?)(?:\s*\([^)]*\)|\))?$/i.exec(text) ?? []
  const description = before.trim()
  const graphic = {
    name: name || description.slice(0, LONGEST_NAME).trim(),
    track: pictureTrack(draft, isTrack ? track : ''),
    atS,
    seconds: length,
    description,
    style: style.trim(),
    raw,
  }
  return { requests: { grafikRequests: [graphic] } }
}

const fileIn = ({ names: [name = ''], rest }: PlanLine): string => {
  const file = fileNameIn(rest || name)
  if (!file || /^(?:at |bei )?\d[\d.,:]*\s?s?$/i.test(file)) throw unreadable()
  return file
}

const NAMED_FILE = /"[^"]+"|\S+\.(?:png|jpe?g|webp|gif)(?!\p{L})/iu
const AT_A_TIME = new RegExp(`(?:(?<!\\p{L})(?:at|bei|von|from)|@)\\s*(?:Sekunde\\s)?${TIME}`, 'iu')

export function thumbnailLine(line: PlanLine): Effect {
  // "Bild bei 0:12" and "das schönste Bild" are no names.
  const isWish = /\s/.test(line.rest.trim()) && !NAMED_FILE.test(line.rest)
  const isOfTime = AT_A_TIME.test(line.rest.replace(NAMED_FILE, ''))
  return {
    requests: { thumbnailRequest: { file: isWish ? 'thumbnail.png' : fileIn(line) } },
    ...((isWish || isOfTime) && { note: 'es zeigt immer das Bild bei 1 s' }),
  }
}
export const fileLine = (line: PlanLine): Effect => ({ requests: { deliveryFile: fileIn(line) } })
