import { pick } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import { chooseSubjectBox } from '@/making/research'
import type { FaceFrame, OutsideDeps, OutsideMedia, Slot } from '../types'

export interface Fitted {
  media: OutsideMedia
  /** For the log of choices. */
  crop?: object
}

const warning = (text: string) => unlessStopped(null, `[proOutsideClips] ${text}:`)

async function fitOne(
  slot: Slot,
  media: OutsideMedia,
  face: FaceFrame | null,
  { deps, projectPath }: { deps: OutsideDeps; projectPath: string },
): Promise<Fitted> {
  const { subjectBox = null, keepBox = null, graphic = false, marks = [] } = media
  const faces = face?.faces ?? []
  const subject = chooseSubjectBox({ faces, visionBox: subjectBox, graphic, keep: keepBox })
  const common = {
    aspect: Number(slot.aspect),
    seconds: slot.seconds,
    projectPath,
    marks,
    zoomPct: Number(slot.zoom_pct) || 0,
    frameSize: face && { width: face.w, height: face.h },
    fill: Boolean(slot.full_frame) && !graphic,
  }
  const first = await deps
    .cropToBox(media, { ...common, subject, keep: keepBox })
    .catch(warning('crop to box failed, cutting it to cover the box'))
  const cropped =
    first ??
    (await deps.cropToBox(media, common).catch(warning('cover crop failed too, using the picture as it is')))
  const about = {
    subject: subject ? (subject.head ? 'face' : 'vision') : 'middle',
    ...(keepBox && { keep: keepBox }),
    ...(graphic && { graphic }),
    ...(subjectBox && { vision: subjectBox }),
    ...(subject && pick(subject, ['faces', 'face', 'why'])),
    ...(!first && { cover: true }),
    ...(cropped && pick(cropped, ['fit', 'window'])),
  }
  if (!cropped) return { media, crop: about }
  await deps.removeAsset(projectPath, media.id).catch(warning('the uncropped file stays'))
  return { media: { ...media, ...cropped }, crop: about }
}

interface Found {
  slot: Slot
  media: OutsideMedia
  /** It was looked at when it was found. */
  isSeen: boolean
}

/** Cuts what was found to the shapes of its boxes, on the faces and subjects that matter. */
export async function fitToBoxes(
  found: readonly Found[],
  to: { deps: OutsideDeps; projectPath: string },
): Promise<Fitted[]> {
  const { deps } = to
  const isBoxed = ({ slot }: Found) => Number(slot.aspect) > 0
  const seen = await Promise.all(
    found.map(async (one) => {
      const look = one.isSeen || !isBoxed(one) ? null : await deps.closeLook(one.media)
      return { ...one, media: look ? { ...one.media, ...look } : one.media }
    }),
  )
  const boxed = seen.filter(isBoxed)
  const asked = boxed.map(({ media, slot: { seconds } }) => ({ media, seconds }))
  const faces =
    boxed.length > 0
      ? await deps.faceBoxes(asked).catch(warning('face boxes failed, cropping from the vision box / middle'))
      : null
  return Promise.all(
    seen.map((one) =>
      isBoxed(one)
        ? fitOne(one.slot, one.media, faces?.[boxed.indexOf(one)] ?? null, to)
        : { media: one.media },
    ),
  )
}
