import type { AnalysisOrder } from './types'

/** The longest pause between two looks for faces, in seconds. */
const FACE_EVERY_S = 1

/** The order with faces looked for in the whole film: whoever cuts must know where they are. */
export function withWholeFileFaces<Order extends AnalysisOrder | null | undefined>(order: Order): Order {
  const { vdm2 } = order ?? {}
  if (!vdm2) return order
  const { only, ranges, sampleEvery_s = {} } = vdm2
  const every = sampleEvery_s.faces
  return {
    ...order,
    vdm2: {
      ...vdm2,
      ...(only?.length && { only: [...new Set([...only, 'faces'])] }),
      ...(ranges && { ranges: { ...(Array.isArray(ranges) ? { '*': ranges } : ranges), faces: [] } }),
      sampleEvery_s: {
        ...sampleEvery_s,
        faces: every && every > 0 ? Math.min(every, FACE_EVERY_S) : FACE_EVERY_S,
      },
    },
  }
}
