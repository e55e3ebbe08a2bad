import { clamp, generateId, getOrMake, isNumber, thousandths } from '@/common/basics'
import type { Size } from '@/common/geometry'
import type { TimelineClip } from '@/common/project'
import { secondsToTicks } from '@/common/time'
import { finiteOr, isNumberList } from '../model/checks'
import { asGraphicDocument, findComp } from '../model/document'
import type { GraphicCompBody, GraphicDocument } from '../model/types'
import { type GraphicExportMeta, getGraphicExportMeta } from './timing'

export const GRAPHIC_CLIP_TYPE = 'graphic'
/** A graphic project that is dragged into a timeline, as { path, name }. */
export const GRAPHIC_PROJECT_MIME = 'application/x-zq-graphic-project'

/** A clip that carries its own copy of a graphic. */
export type GraphicClip = TimelineClip & {
  type: typeof GRAPHIC_CLIP_TYPE
  graphicDocument: GraphicDocument
  /** The project that it came from, and where that lay then. */
  graphicProjectId?: string
  graphicProjectPath: string | null
  graphicCompId: string
}

type ClipOrDocument = Pick<TimelineClip, 'type'> | object | null | undefined

const isClip = (value: ClipOrDocument): value is GraphicClip =>
  (value as GraphicClip | null | undefined)?.type === GRAPHIC_CLIP_TYPE

interface ResolvedComp {
  id: string
  comp: GraphicCompBody
  meta: GraphicExportMeta
}

const resolved = new WeakMap<object, Map<string, ResolvedComp | null>>()

function resolve(doc: GraphicDocument, wanted: string | null): ResolvedComp | null {
  const meta = getGraphicExportMeta(doc)
  if (!meta) return null
  const id = wanted && findComp(doc, wanted) ? wanted : meta.compId
  const comp = findComp(doc, id)
  if (!comp) return null
  return { id, comp, meta: id === meta.compId ? meta : getGraphicExportMeta(doc, id)! }
}

/** The composition that a clip or a document shows; each frame asks, so it is found once. */
export function resolveGraphicComp(
  clipOrDoc: ClipOrDocument,
  compId: string | null = isClip(clipOrDoc) ? clipOrDoc.graphicCompId : null,
): ResolvedComp | null {
  const doc = asGraphicDocument(isClip(clipOrDoc) ? clipOrDoc.graphicDocument : clipOrDoc)
  if (!doc) return null
  const known = getOrMake(resolved, doc, () => new Map())
  return getOrMake(known, compId ?? '', () => resolve(doc, compId))
}

/** The time of the composition at a time of the clip; its last picture stays until the clip ends. */
export function graphicClipTickAt(clip: TimelineClip, clipTime: number): number {
  const meta = resolveGraphicComp(clip)?.meta
  if (!meta) return 0
  const isStandard = !clip.speed?.mode || clip.speed.mode === 'standard'
  const rate = (isStandard && finiteOr(clip.speed?.rate, 1)) || 1
  const seconds = finiteOr(clip.inPoint, 0) + Math.max(0, finiteOr(clipTime, 0)) * rate
  const last = Math.max(meta.startTick, meta.endTick - 1)
  return clamp(meta.startTick + secondsToTicks(seconds), meta.startTick, last)
}

/** Fits a composition into a box of the canvas, given in shares of it, or into the whole canvas. */
export function graphicClipPlacement({
  box,
  comp,
  canvas,
}: {
  box?: readonly number[] | null
  comp: Partial<Size>
  canvas?: Partial<Size> | null
}) {
  const width = finiteOr(canvas?.width, 1920)
  const height = finiteOr(canvas?.height, 1080)
  const [ax, ay, bx, by] = isNumberList(box, 4) ? (box as [number, number, number, number]) : [0, 0, 1, 1]
  const compWidth = finiteOr(comp.width, 0) || width
  const compHeight = finiteOr(comp.height, 0) || height
  const boxWidth = Math.abs(bx - ax) * width
  const boxHeight = Math.abs(by - ay) * height
  const isBox = boxWidth > 0 && boxHeight > 0
  const factor = Math.min((isBox ? boxWidth : width) / compWidth, (isBox ? boxHeight : height) / compHeight)
  return {
    posX: thousandths(((ax + bx) / 2) * width - width / 2),
    posY: thousandths(((ay + by) / 2) * height - height / 2),
    scale: thousandths(factor * 100),
  }
}

export interface NewGraphicClip {
  doc: unknown
  name?: string
  start?: number
  duration?: number
  projectPath?: string | null
  projectId?: string
  box?: readonly number[] | null
  canvas?: Partial<Size> | null
  compId?: string | null
  props?: TimelineClip['props']
  id?: string
}

const WITHOUT_LENGTH = 5

/** Whole milliseconds. Rounded up, a clip would reach into one more frame of its film. */
const lengthOf = (seconds: number) => Math.floor(seconds * 1000 + 1e-6) / 1000

/** A clip of a graphic; none for a document without a composition. */
export function buildGraphicClip(wanted: NewGraphicClip): GraphicClip | null {
  const found = resolveGraphicComp(wanted.doc as object, wanted.compId ?? null)
  if (!found) return null
  const { durationSec } = found.meta
  const isGiven = isNumber(wanted.duration) && wanted.duration > 0
  const duration = lengthOf(isGiven ? wanted.duration! : durationSec > 0 ? durationSec : WITHOUT_LENGTH)
  const originalDuration = durationSec > 0 ? lengthOf(durationSec) : duration
  return {
    id: wanted.id ?? generateId('graphic_clip'),
    type: GRAPHIC_CLIP_TYPE,
    title: wanted.name ?? 'Grafik',
    start: Math.max(0, finiteOr(wanted.start, 0)),
    duration,
    originalDuration,
    inPoint: 0,
    outPoint: Math.min(duration, originalDuration),
    graphicDocument: structuredClone(wanted.doc) as GraphicDocument,
    ...(wanted.projectId && { graphicProjectId: wanted.projectId }),
    graphicProjectPath: wanted.projectPath ?? null,
    graphicCompId: found.id,
    keyframes: {},
    props: {
      ...graphicClipPlacement({ box: wanted.box, comp: found.comp, canvas: wanted.canvas }),
      rotation: 0,
      opacity: 100,
      ...wanted.props,
    },
  }
}
