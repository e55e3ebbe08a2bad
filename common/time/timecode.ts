import { padded } from '@/common/basics'

type TimeFormat = 'nonDropFrame' | 'dropFrame' | 'frames' | 'seconds'

/** Of a frame: covers the rounding of times that were computed from frame numbers. */
const FRAME_TOLERANCE = 1e-4

const sign = (seconds: number) => (seconds < 0 ? '-' : '')

/** Rates at which times are also shown with dropped numbers, marked by a semicolon. */
const showsDropFrames = (fps: number) => [29.97, 59.94].some((rate) => Math.abs(fps - rate) < 0.1)

/** Minutes and seconds: 2:05, and 75:00 beyond an hour. */
export function clock(seconds = 0): string {
  const whole = Math.max(0, Math.round(seconds))
  return `${Math.floor(whole / 60)}:${padded(whole % 60)}`
}

/** HH:MM:SS:FF, or HH:MM:SS.cc without a frame rate. */
export function formatTimecode(seconds: number, fps?: number): string {
  const rate = fps || 100
  const time = Math.abs(seconds) + FRAME_TOLERANCE / rate
  const whole = Math.floor(time)
  const rest = Math.floor((time - whole) * rate)
  const parts = [Math.floor(whole / 3600), Math.floor((whole % 3600) / 60), whole % 60]
    .map((part) => padded(part))
    .join(':')
  return `${sign(seconds)}${parts}${fps ? ':' : '.'}${padded(rest)}`
}

/** Whether television skips numbers at a rate, to keep up with the clock: 30 and 60 themselves need none of it. */
export const dropsFrameNumbers = (fps: number): boolean =>
  [29.97, 59.94].some((rate) => Math.abs(fps - rate) < 0.01)

/** The label of a picture by its number. Dropping skips labels, not pictures. */
export function frameTimecode(frame: number, fps: number, drops = false): string {
  const nominal = Math.round(fps) || 30
  const dropped = drops ? Math.round(nominal / 15) : 0
  const perMinute = nominal * 60 - dropped
  const perTenMinutes = 10 * perMinute + dropped
  const inTen = frame % perTenMinutes
  const minutes = inTen < dropped ? 0 : Math.floor((inTen - dropped) / perMinute)
  const number = frame + dropped * (9 * Math.floor(frame / perTenMinutes) + minutes)
  const seconds = Math.floor(number / nominal)
  const clock = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  return `${clock.map((part) => padded(part)).join(':')}${drops ? ';' : ':'}${padded(number % nominal)}`
}

/** Which picture a label names; null for what is none. Behind a semicolon, numbers were dropped. */
export function labelledFrame(label: string, fps: number): number | null {
  const [, hours, minutes, seconds, mark, frames] =
    /^(\d{1,2}):(\d\d):(\d\d)([:;.])(\d{1,3})$/.exec(label.trim()) ?? []
  if (!frames) return null
  const nominal = Math.round(fps) || 30
  const all = Number(hours) * 60 + Number(minutes)
  const dropped = mark === ':' ? 0 : Math.round(nominal / 15) * (all - Math.floor(all / 10))
  return (all * 60 + Number(seconds)) * nominal + Number(frames) - dropped
}

export function formatTimeDisplay(seconds: number, fps = 30, format: TimeFormat = 'nonDropFrame'): string {
  if (format === 'dropFrame' && showsDropFrames(fps))
    return sign(seconds) + frameTimecode(Math.round(Math.abs(seconds) * fps), fps, true)
  if (format === 'frames') return String(Math.round(Math.abs(seconds) * (fps || 30)))
  if (format === 'seconds') return `${seconds.toFixed(3)}s`
  return formatTimecode(seconds, fps)
}

export function formatSamples(seconds: number, sampleRate = 48_000): string {
  const count = Math.round(Math.abs(seconds) * sampleRate)
  return `${sign(seconds)}${count.toLocaleString('en-US')} smp`
}

const leadingInteger = (text: string | undefined) => Number.parseInt(text ?? '', 10) || 0

export function parseTimecode(text: unknown, fps = 30): number {
  if (typeof text !== 'string' || !text) return 0
  const direction = text.startsWith('-') ? -1 : 1
  if (text.includes(';')) {
    const frame = showsDropFrames(fps) ? labelledFrame(text.replace('-', ''), fps) : null
    return frame === null ? parseTimecode(text.replace(';', ':'), fps) : (direction * frame) / fps
  }
  const [clock = '', fraction] = text.replace('-', '').split('.')
  const fields = clock.split(':').map(leadingInteger)
  const [hours = 0, minutes = 0, seconds = 0, frames = 0] = fields
  const time = hours * 3600 + minutes * 60 + seconds
  if (fraction !== undefined) {
    const part = leadingInteger(fraction) / (fraction.length <= 2 ? 100 : 1000)
    return direction * ((fields.length === 3 ? time : 0) + part)
  }
  if (fields.length === 4) return direction * (time + frames / fps)
  return fields.length === 3 ? direction * time : 0
}

/** Reads what a person typed: "48f" frames, "12.5" seconds or a timecode; null when it is no time. */
export function parseTimeInput(text: unknown, fps = 30): number | null {
  if (typeof text !== 'string') return null
  const input = text.trim()
  const frames = /^(-?\d+(?:\.\d+)?)\s*fr?$/i.exec(input)
  const seconds = frames
    ? Number(frames[1]) / fps
    : /^-?\d+(?:\.\d+)?$/.test(input)
      ? Number(input)
      : input.includes(':')
        ? parseTimecode(input, fps)
        : Number.NaN
  return Number.isFinite(seconds) ? seconds : null
}

/**
 * The same for a field in which a person looks for a place: hours need all four groups there, so "1:30" are minutes and
 * seconds, "1:30,5" half more, and "0:16:15" ends with frames. Frames lead to the one that shows this text.
 */
export function parseTypedTime(text: string, fps?: number): number | null {
  const clock = text
    .trim()
    .replace(',', '.')
    .replace(/(:\d+\.)(\d+)$/, (_, start, part) => start + part.slice(0, 3).padEnd(3, '0'))
    .replace(/^(-?)(\d+:\d+(?:\.\d+)?|\d+:\d+:\d+)$/, (_, sign, time) => `${sign}0:${time}`)
  const seconds = parseTimeInput(clock, fps)
  if (!seconds || !fps || !/^-?(\d+:){3}\d+$/.test(clock)) return seconds
  return (Math.sign(seconds) * Math.ceil(Math.abs(seconds) * fps - FRAME_TOLERANCE)) / fps
}
