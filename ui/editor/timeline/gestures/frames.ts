import { onFrame } from '@/common/time'

/** Where a time has come by a way: on a frame. Without a way it stays, also one between two frames. */
export const movedOnFrames = (time: number, travel: number, fps: number | null | undefined): number =>
  onFrame(travel, fps) === 0 ? time : onFrame(time + travel, fps)
