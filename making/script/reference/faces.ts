import { groupedBy } from '@/common/basics'
import { cropAround, type FrameSize } from './frame'
import { type Loose, listAt, numberAt, numbersAt, textAt } from './read'
import type { Box, FaceMoment, FaceView, SpeechTurn } from './types'

/** A face belongs to a turn from a little before it to a little after it. */
const AROUND_A_TURN = 0.3

export const isDuring = ({ t }: { t: number }, { start, end }: SpeechTurn, around = AROUND_A_TURN): boolean =>
  t >= start - around && t <= end + around

const centreOf = (x1: number, x2: number, width: number) =>
  width > 0 ? 1 - Math.min(0.5, Math.abs((x1 + x2) / 2 / width - 0.5)) : 1

/** Whose face is seen when. */
export const appearancesIn = (analysis: Loose): { id: string; t: number }[] =>
  listAt(analysis, 'faces').flatMap((face) =>
    listAt(face, 'appearances').map((at) => ({ id: textAt(face, 'id'), t: numberAt(at, 't') ?? Number.NaN })),
  )

export function faceMomentsOf(analysis: Loose, { w, h }: FrameSize): FaceMoment[] {
  const area = w * h
  const moments = listAt(analysis, 'faces').flatMap((face) =>
    listAt(face, 'appearances').flatMap((appearance): FaceMoment[] => {
      const t = numberAt(appearance, 't')
      const [x1, y1, x2, y2] = numbersAt(appearance, 'bbox')
      if (t === null || x1 === undefined || y1 === undefined || x2 === undefined || y2 === undefined)
        return []
      if (x2 <= x1 || y2 <= y1) return []
      return [
        {
          id: textAt(face, 'id'),
          t,
          x1,
          y1,
          x2,
          y2,
          h: y2 - y1,
          share: ((x2 - x1) * (y2 - y1)) / (area || 1),
          centre: centreOf(x1, x2, w),
          score: numberAt(appearance, 'score'),
          crowd: 1,
          biggest: true,
        },
      ]
    }),
  )
  for (const group of groupedBy(moments, ({ t }) => Math.round(t * 100)).values()) {
    const largest = Math.max(...group.map(({ share }) => share))
    for (const moment of group) {
      moment.crowd = group.length
      moment.biggest = moment.share === largest
    }
  }
  return moments
}

const boxOf = ({ x1, y1, x2, y2 }: FaceMoment): Box => [x1, y1, x2, y2]

/** How well a moment shows a face: large, central, from the front, sure, and best while it speaks. */
function worthOf(moment: FaceMoment, isSpeaking: boolean): number {
  const { x1, x2, h, share, centre, score, crowd, biggest } = moment
  const aspect = (x2 - x1) / h
  return (
    share *
    centre *
    (aspect >= 0.6 && aspect <= 1.1 ? 1 : 0.6) *
    (score === null || score >= 0.95 ? 1 : 0.7) *
    (crowd >= 4 && !biggest ? 0.3 : 1) *
    (isSpeaking ? 2 : 1) *
    (biggest ? 1.5 : 1)
  )
}

export function bestFaceView(
  id: string,
  moments: readonly FaceMoment[],
  turns: readonly SpeechTurn[],
): FaceView | null {
  const seen = moments
    .filter((moment) => moment.id === id)
    .map((moment) => {
      const speaking = turns.some((turn) => isDuring(moment, turn))
      return { moment, speaking, value: worthOf(moment, speaking) }
    })
  if (seen.length === 0) return null
  const { moment, speaking } = seen.reduce((best, one) => (one.value > best.value ? one : best))
  const face = boxOf(moment)
  return {
    t: moment.t,
    box: cropAround(face),
    face,
    from: speaking ? 'face while speaking' : 'face box',
    speaking,
  }
}

export function faceViewOf(analysis: Loose, id: string): FaceView | null {
  const [largest] = faceMomentsOf(analysis, { w: 0, h: 0 })
    .filter((moment) => moment.id === id)
    .sort((a, b) => b.share - a.share)
  return largest ? { t: largest.t, box: cropAround(boxOf(largest)), face: boxOf(largest) } : null
}
