/*
 * Sorts moments of a film into setups of the camera, and separately limits a stretch that is to be
 * cut from it. Each sample of a shot without text is judged by its face heights as wide, single or
 * two; unclear ones are dropped. Moments of the same kind, size and labels form one setup. With
 * `frameH` the heights are held against fixed limits; without it they are only compared with each
 * other.
 */
import { groupedBy, thousandths } from '@/common/basics'
import { sizeClassOf } from './sizes'
import type { FaceSample, ReferenceShot, ReferenceStory, TimeRange } from './types'

const BESIDE = 0.12
const NOBODY_NEAR = BESIDE / 2
const SINGLE_FROM = 0.2
const SINGLE_LEAD = 1.5
const BESIDE_PART = 0.6
const FIRST_SECOND = 1

type Face = readonly [id: string, height: number]

/** Whether the picture is about these faces, and everybody else is only around them. */
function setupFits(faces: readonly Face[], set: readonly Face[], isMeasured: boolean, main?: Face): boolean {
  const smallest = Math.min(...set.map(([, height]) => height))
  const others = faces.filter((face) => !set.includes(face))
  // Beside a face of 0.15, somebody of 0.1 is too large, since the limit is 0.6 * 0.15 = 0.09. In
  // a measured picture 0.12 is too large beside anybody.
  if (others.some(([, height]) => (isMeasured && height >= BESIDE) || height >= BESIDE_PART * smallest))
    return false
  if (!main) return true
  const [, height] = main
  return (
    height > 0 &&
    (!isMeasured || height >= SINGLE_FROM) &&
    others.every(([, other]) => other * SINGLE_LEAD <= height)
  )
}

/** How much a picture shows, and whose faces. */
function setupOf(
  shot: ReferenceShot,
  sample: Pick<FaceSample, 'faces'>,
): { kind: 'wide' | 'single' | 'two'; labels: string[] } | null {
  const isMeasured = Boolean(shot.frameH)
  const faces = Object.entries(sample.faces)
    .filter(([, height]) => height > 0)
    .sort(([, a], [, b]) => b - a)
  const [first, second] = faces
  // Faces are sorted by height, so the largest speaks for all: below 0.06 nobody is near.
  const isWide = isMeasured ? first && first[1] < NOBODY_NEAR : sizeClassOf(shot.size) === 'wide'
  if (!first || isWide) return { kind: 'wide', labels: [] }
  if (setupFits(faces, [first], isMeasured, first)) return { kind: 'single', labels: [first[0]] }
  // The labels are sorted so that a pair stays the same setup whichever face is larger.
  if (second && setupFits(faces, [first, second], isMeasured))
    return { kind: 'two', labels: [first[0], second[0]].sort() }
  return null
}

/** The places of the camera that a film keeps coming back to. */
export function cameraSetupsOf({ shots }: Pick<ReferenceStory, 'shots'>) {
  const moments = shots
    .filter(({ text }) => !text)
    .flatMap((shot) => {
      const { start, end, frames, faces = {}, frameH } = shot
      // A shot without samples is judged once, at its middle.
      const samples = frames?.length ? frames : [{ t: (start + end) / 2, faces }]
      return samples.flatMap((sample) => {
        const setup = sample.t >= FIRST_SECOND ? setupOf(shot, sample) : null
        if (!setup) return []
        const size = setup.kind === 'wide' ? 'wide' : (sizeClassOf(shot.size) ?? 'medium')
        const moment = {
          t: Number(sample.t.toFixed(3)),
          start,
          end,
          size: shot.size,
          faces: sample.faces,
          ...(frameH && { frameH }),
          labels: setup.labels,
        }
        return [{ ...setup, size, moment } as const]
      })
    })
  // The size is part of the key, so a close and a medium single of one person stay apart.
  const groups = groupedBy(moments, ({ kind, labels, size }) => [kind, size, ...labels].join('|'))
  return [...groups.values()].map((group, index) => ({
    id: `S${index + 1}`,
    kind: group[0]!.kind,
    labels: group[0]!.labels,
    size: group[0]!.size,
    moments: group.map(({ moment }) => moment),
  }))
}

/** A stretch of the film that can stand in for a shot; its last second is often a fade. */
export function referenceCutWindow(
  { start, end }: Partial<TimeRange>,
  wantedSeconds: number,
  { durationS }: Pick<ReferenceStory, 'durationS'>,
) {
  if (!Number.isFinite(start) || !Number.isFinite(end) || end! <= start!) return null
  // A length of 0 means unknown, and then the end is not shortened.
  const limit = durationS > 0 ? Math.min(end!, durationS - 1) : end!
  const wanted = wantedSeconds > 0 ? wantedSeconds : limit - start!
  // A start behind the limit must not give a negative length: from 9.5 in a film of 10 s, with 3 s
  // wanted, the window has 0 s and is short.
  const until = Math.max(start!, Math.min(limit, start! + wanted))
  const seconds = until - start!
  return {
    start: thousandths(start!),
    end: thousandths(until),
    seconds: thousandths(seconds),
    /** The film did not have enough. */
    short: seconds < wanted - 0.001,
  }
}
