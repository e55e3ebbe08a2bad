import { padded } from '@/common/basics'
import { exactFrameRate } from './frames'

/** Of a frame: covers the rounding of times that were computed from frame numbers. */
const FRAME_TOLERANCE = 1e-4

/** Minutes and seconds: 2:05, and 75:00 beyond an hour. */
export function clock(seconds = 0): string {
  const whole = Math.max(0, Math.round(seconds))
  return `${Math.floor(whole / 60)}:${padded(whole % 60)}`
}

/** Whether television skips numbers at a rate, to keep up with the clock: 30 and 60 themselves need none of it. */
export const dropsFrameNumbers = (fps: number): boolean =>
  [29.97, 59.94].some((rate) => Math.abs(fps - rate) < 0.01)

/** How many pictures make up a second of timecode: 24 at 23.976. Rates that no film has go by the clock. */
function countedRate(fps: number): number {
  const exact = exactFrameRate(fps)
  const whole = Math.round(exact)
  return Math.abs(exact * 1.001 - whole) < 1e-6 ? whole : exact || 30
}

const droppedAt = (fps: number) => Math.round(countedRate(fps) / 15)

export const timecodeSecond = (fps: number): number =>
  dropsFrameNumbers(fps) ? 1 : countedRate(fps) / (exactFrameRate(fps) || 30)

/** The label of a picture by its number. Dropping skips labels, not pictures. */
export function frameTimecode(frame: number, fps: number, drops = dropsFrameNumbers(fps)): string {
  const rate = countedRate(fps)
  const dropped = drops ? droppedAt(fps) : 0
  const perMinute = rate * 60 - dropped
  const perTenMinutes = 10 * perMinute + dropped
  const inTen = frame % perTenMinutes
  const minutes = inTen < dropped ? 0 : Math.floor((inTen - dropped) / perMinute)
  const number = frame + dropped * (9 * Math.floor(frame / perTenMinutes) + minutes)
  const seconds = Math.floor(number / rate)
  const clock = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  const rest = Math.floor(number - seconds * rate)
  return `${clock.map((part) => padded(part)).join(':')}${drops ? ';' : ':'}${padded(rest)}`
}

interface Label {
  /** Whole minutes since the beginning. */
  minutes: number
  seconds: number
  frames: number
}

function frameCalled({ minutes, seconds, frames }: Label, fps: number, drops: boolean): number {
  const dropped = drops ? droppedAt(fps) : 0
  // Minutes begin with numbers that are dropped; who names one means the first picture that has a label.
  const first = seconds === 0 && minutes % 10 > 0 ? dropped : 0
  const second = Math.ceil((minutes * 60 + seconds) * countedRate(fps) - FRAME_TOLERANCE)
  return second + Math.max(first, frames) - dropped * (minutes - Math.floor(minutes / 10))
}

/** Which picture a camera's label names; null for what is none. Behind a semicolon, numbers were dropped. */
export function labelledFrame(label: string, fps: number): number | null {
  const [, hours, minutes, seconds, mark, frames] =
    /^(\d{1,2}):(\d\d):(\d\d)([:;.])(\d{1,3})$/.exec(label.trim()) ?? []
  if (!frames) return null
  const all = Number(hours) * 60 + Number(minutes)
  return frameCalled({ minutes: all, seconds: Number(seconds), frames: Number(frames) }, fps, mark !== ':')
}

/** HH:MM:SS:FF of the picture that is seen at a time. */
export function formatTimecode(seconds: number, fps: number): string {
  const rate = fps || 30
  const frame = Math.floor(Math.abs(seconds) * exactFrameRate(rate) + FRAME_TOLERANCE)
  return `${seconds < 0 ? '-' : ''}${frameTimecode(frame, rate)}`
}

export function formatSamples(seconds: number, sampleRate = 48_000): string {
  const count = Math.round(Math.abs(seconds) * sampleRate)
  return `${seconds < 0 ? '-' : ''}${count.toLocaleString('en-US')} smp`
}

const TIMECODE = /^(-?)(?:(?:(\d+):)?(\d+):)?(\d+)(?:[:;](\d+)|[.,](\d+))?$/

/** Where the picture lies that a timecode names: 1:02:03:04, 1:02:03, 2:03 or 2:03,5. Null for what is none. */
export function parseTimecode(text: string, fps: number): number | null {
  const found = TIMECODE.exec(text.trim())
  if (!found) return null
  const [hours, minutes, seconds, frames] = found.slice(2, 6).map((part) => Number(part ?? 0))
  const rate = fps || 30
  const label = { minutes: hours! * 60 + minutes!, seconds: seconds!, frames: frames! }
  const time = frameCalled(label, rate, dropsFrameNumbers(rate)) / rate + Number(`0.${found[6] ?? 0}`)
  return found[1] ? -time : time
}

/** What a person typed into a field: "48f" are pictures, "12.5" seconds, and "0:16:15" ends with pictures. */
export function parseTimeInput(text: string, fps: number): number | null {
  const input = text.trim()
  const [, number, isFrames] = /^(-?\d+(?:[.,]\d+)?)\s*(fr?)?$/i.exec(input) ?? []
  if (number) return Number(number.replace(',', '.')) / (isFrames ? fps : 1)
  return parseTimecode(
    input.replace(/^(-?)(\d+:\d+[:;]\d+)$/, (_, minus, time) => `${minus}0:${time}`),
    fps,
  )
}

/** "1:15.3" for 75.25 s. */
export function preciseTime(seconds: number): string {
  const tenths = Math.round(seconds * 10)
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`
}
