import { hundredths, numberOr, pick, without } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { croppedByItself, type Fit, fittedPlace, isInFrame, seenFit } from '@/common/layout'
import { type ClipProps, clipIs, type KeyframeMap, type MediaItem, type TimelineClip } from '@/common/project'
import type { TextMeasure } from '@/common/text'
import { FREE_LINES, laidOutAnew } from '@/common/titles'
import type { NewFormat } from './newFormat'

const NAMES = ['scale', 'posX', 'posY'] as const
const WORDS = ['text', 'fontSize', 'fontFamily', 'fontWeight', 'letterSpacing', 'textTransform'] as const
const PLACE = { scale: 100, posX: 0, posY: 0, responsive: undefined }
const INITIAL: ClipProps = { ...PLACE, ...FREE_LINES, fitMode: 'contain', fitX: 50, fitY: 50 }

/** How a picture or title lies in a frame, with its ways there. */
interface Look {
  frame: Size
  /** It is whole, or fills the frame, also once something else of it is cut off, or it is turned. */
  fit?: Fit
  props: ClipProps
  keyframes: KeyframeMap
  /** The same in all formats; whoever turns it in one has seen its place there. */
  rotation?: number
  /** What a title said there, and in which letters: with others it has its lines anew. */
  words?: ClipProps
}

/** What a picture knows of other formats. */
interface Narrowed {
  /** As somebody has laid it in each of them, the latest one first. */
  looks: readonly Look[]
  /** As this one was given it. */
  became: Look
}

/** What another format changes of a clip. */
export interface Laid {
  props: ClipProps
  keyframes: KeyframeMap
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const isSameShape = (one: Size, other: Size) =>
  Math.abs((one.width * other.height) / (one.height * other.width) - 1) < 0.01

function lookOf(clip: TimelineClip, medium: MediaItem | undefined, frame: Size): Look {
  const { props = {}, keyframes = {} } = clip
  const own = Object.keys(INITIAL).filter((name) => (props[name] ?? INITIAL[name]) !== INITIAL[name])
  const moving = NAMES.filter((name) => keyframes[name]?.length)
  return {
    frame,
    fit: (clip.type !== 'text' && seenFit(clip, medium, frame)) || undefined,
    props: Object.fromEntries(own.map((name) => [name, props[name]])),
    keyframes: Object.fromEntries(moving.map((name) => [name, keyframes[name]!])),
    rotation: props.rotation || undefined,
  }
}

/** The clip as it lay in a frame of this shape. */
function withLook(
  clip: TimelineClip,
  medium: MediaItem | undefined,
  look: Look,
  frame: Size,
  measure: TextMeasure,
): TimelineClip {
  const finer = frame.width / look.frame.width
  const isTitle = clip.type === 'text'
  const sized = (name: string, value: unknown) =>
    name === 'scale' && !isTitle ? numberOr(value) : hundredths(numberOr(value) * finer)
  const props = { ...clip.props, ...INITIAL, ...look.props }
  const keyframes = { ...clip.keyframes }
  for (const name of NAMES) {
    props[name] = sized(name, props[name])
    const list = look.keyframes[name]?.map((one) => ({ ...one, value: sized(name, one.value) }))
    if (list || keyframes[name]) keyframes[name] = list ?? []
  }
  const laid = { ...clip, props, keyframes }
  if (isTitle && look.words && !isSame(look.words, pick(props, WORDS))) {
    const old = { ...laid, props: { ...without(props, WORDS), ...look.words } }
    return { ...laid, props: { ...props, ...laidOutAnew(old, laid, frame, measure) } }
  }
  return look.fit ? { ...laid, props: { ...props, ...fittedPlace(laid, medium, frame, look.fit) } } : laid
}

export const withLaid = (clip: TimelineClip, laid: Laid | null): TimelineClip => ({
  ...clip,
  props: { ...clip.props, ...laid?.props },
  keyframes: { ...clip.keyframes, ...laid?.keyframes },
})

/**
 * A picture or title in another format: as somebody has laid it there, or as `lay` has it come from where somebody did so last.
 * One that was whole there follows what was chosen since, but for "Ausfüllen" and places: these are meant for the frame that had bars.
 */
export function pictureInFormat(
  old: TimelineClip,
  medium: MediaItem | undefined,
  { from, to, measure }: NewFormat,
  lay: (clip: TimelineClip, from: Size) => Laid | null,
): Laid | null {
  const { clipRect, splitLayout = 'none', narrowed, responsive } = old.props ?? {}
  const isPicture = clipIs(old, 'fitted') && isInFrame(old) && (medium?.width || old.type === 'precomp')
  const isTitle = old.type === 'text' && (isInFrame(old) || responsive?.isFitted !== undefined)
  if (!(isPicture || isTitle) || clipRect || splitLayout !== 'none') return lay(old, from)
  const clip = { ...old, props: { ...old.props, ...croppedByItself(old, medium, from) } }
  const now = lookOf(clip, medium, from)
  const { looks: known = [], became } = (narrowed ?? {}) as Partial<Narrowed>
  const here = { ...now, words: pick(clip.props, WORDS) }
  const isHere = ({ frame }: Look) => isSameShape(frame, from)
  const looks = isSame(became, now)
    ? known.map((look) => (isHere(look) ? here : look))
    : [here, ...known.filter((look) => !isHere(look))]
  const latest = looks[0]!
  const { fitMode, scale, posX, posY } = { ...latest.props, ...latest.keyframes }
  const isOnlyThere = latest.fit || fitMode === 'cover' || (!scale && (posX || posY))
  const own = looks.find(({ frame, fit }) => isSameShape(frame, to) && (isOnlyThere || fit !== 'contain'))
  const then = withLook(clip, medium, own ?? latest, own || latest.fit ? to : latest.frame, measure)
  const laid = own || latest.fit ? null : lay(then, latest.frame)
  const there = withLaid(then, laid)
  const props: ClipProps = { ...there.props, narrowed: { looks, became: lookOf(there, medium, to) } }
  const changed = Object.keys(props).filter((name) => props[name] !== (old.props?.[name] ?? INITIAL[name]))
  return {
    props: Object.fromEntries(changed.map((name) => [name, props[name]])),
    keyframes: pick({ ...there.keyframes }, NAMES),
  }
}
