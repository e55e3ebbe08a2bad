import { unreadable } from './unfit'

const TIME = String.raw`\d+(?::\d{1,2}){0,2}(?:\.\d+)?`
const PLACE = new RegExp(
  String.raw`^(?<track>.*?)(?:(?:^|\s+)at\s+(?<at>${TIME}))?(?:(?:^|\s+)from\s+(?<from>${TIME}))?(?:(?:^|\s+)for\s+(?<length>\d+(?:\.\d+)?)\s*s)?$`,
  'i',
)
const LONGEST = 300

/** 12.5, 0:41 and 1:02:03 as seconds. */
export const secondsOf = (time: string): number =>
  time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)

export interface Place {
  track: string
  /** In the film. */
  at?: number
  /** In the source. */
  from?: number
  length?: number
  /** What stands behind the dash. */
  text: string
}

/** Reads "Main Track at 0:12 from 41.5 for 6 s — text". */
export function placeIn(rest: string): Place {
  const dash = rest.search(/(?:^|\s)[—–](?:\s|$)/)
  const head = dash < 0 ? rest : rest.slice(0, dash)
  const text = dash < 0 ? '' : rest.slice(dash).trim().slice(1)
  const found = head.length <= LONGEST ? PLACE.exec(head.trim())?.groups : undefined
  const track = found?.track?.trim() ?? ''
  // A time that nobody can read is no part of a track's name.
  if (!found || /(^|\s)(at|from|for)\s+[\d:.]/i.test(track)) throw unreadable()
  const time = (value: string | undefined) => (value === undefined ? undefined : secondsOf(value))
  return {
    track,
    at: time(found.at),
    from: time(found.from),
    length: time(found.length),
    text: text.trim(),
  }
}
