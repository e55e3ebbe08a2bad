import type { EditorState } from '@/common/project'

const NAME = 'zerquill-second-screen'

/** Where the playhead was at a moment of the computer's own clock. */
export interface PlayheadAt {
  /** Timeline seconds. */
  time: number
  playing: boolean
  rate: number
  /** Milliseconds of the day's clock, as exact as the page has them. */
  at: number
}

/** From the editor to the second screen: what there is to show, and when. */
export type ToScreen =
  | { kind: 'state'; state: Partial<EditorState> }
  | { kind: 'playhead'; playhead: PlayheadAt }
  /** What pictures move with, as the screen asked for it. */
  | { kind: 'sound'; request: number; samples: Float32Array }
  | { kind: 'closed' }
  | { kind: 'anybody?' }

/** From the second screen: it is there, it goes, or it wants to know what is heard from a second on. */
export type FromScreen =
  { kind: 'here' } | { kind: 'gone' } | { kind: 'sound?'; request: number; from: number; seconds: number }

export const preciseNow = () => performance.timeOrigin + performance.now()

export function openChannel<Sent, Heard>(onMessage: (message: Heard) => void) {
  const channel = new BroadcastChannel(NAME)
  channel.onmessage = ({ data }) => onMessage(data)
  return { send: (message: Sent) => channel.postMessage(message), close: () => channel.close() }
}
