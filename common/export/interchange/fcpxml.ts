import { clipCarriesAudio } from '@/common/audio'
import { getOrMake } from '@/common/basics'
import {
  computeTracksDuration,
  type EffectInstance,
  type MediaItem,
  mediumOf,
  type TimelineClip,
  type TimelineTrack,
  type Transition,
} from '@/common/project'
import { textOf } from '@/common/text'
import { frameNumber } from '@/common/time'
import { transitionKind } from '@/common/timeline'
import { levelOf } from './level'
import { isUnmoved, placeOf } from './place'
import { comingOf, leavingOf, type PlacedClip, placedClips, sourceAt } from './placed'
import {
  addressOf,
  clipName,
  firstPictureOf,
  type InterchangeProject,
  inPointOf,
  picturesIn,
  pictureTracks,
  rateOf,
  secondsIn,
  shownClips,
  sourceNameOf,
  sourceOf,
  wholeRate,
} from './source'
import { type XmlElement, xmlText } from './xml'

const EMPTY_SECONDS = 10
const SILENCE_DB = -96

/** Television's rates are a thousandth slower than whole ones: 30000/1001. */
const isSlowed = (fps: number) => Math.abs(fps - Math.round(fps)) > 0.005

/** Times as fractions of a second. */
function timesAt(fps: number) {
  const rate = wholeRate(fps)
  const [frame, second] = isSlowed(fps) ? [1001, rate * 1000] : [1000, rate * 1000]
  return {
    frame: isSlowed(fps) ? `${frame}/${second}s` : `1/${rate}s`,
    /** Of whole pictures; only the points of a speed may lie between them. */
    of: (frames: number) => `${Math.round(frames * frame)}/${second}s`,
  }
}

type Times = ReturnType<typeof timesAt>

const hasSound = (kind: string, medium?: { hasAudio?: boolean }) =>
  kind === 'audio' || (kind === 'video' && medium?.hasAudio !== false)

const ownRate = (medium: MediaItem | undefined, fps: number) =>
  (medium?.type === 'video' && (medium.fps || medium.frameRate)) || fps

/** Formats, files, generators and effects, each once. */
function createResources(project: InterchangeProject, times: Times) {
  const { fps, width = 1920, height = 1080 } = { ...project, ...project.size }
  const elements: XmlElement[] = []
  const ids = new Map<string, string>()
  const resource = (key: string, make: (id: string) => XmlElement) =>
    getOrMake(ids, key, () => {
      const id = `r${ids.size && ids.size + 1}`
      elements.push(make(id))
      return id
    })
  /** Others place a picture by the size and rate that its file is said to have. */
  function format(medium?: MediaItem): string {
    const size = { width: medium?.width || width, height: medium?.height || height }
    const rate = ownRate(medium, fps)
    const name = `FFVideoFormat${size.width}x${size.height}p${wholeRate(rate)}`
    const frameDuration = timesAt(rate).frame
    return resource(`format ${name} ${frameDuration}`, (id) => ({
      name: 'format',
      attributes: { id, name, frameDuration, ...size },
    }))
  }
  format()
  return {
    elements,
    format,
    clip(clip: TimelineClip): string {
      const source = sourceOf(clip, project.media)
      if (!source) {
        const name = clipName(clip) || clip.type
        const uid = `./${clip.type}/${clipName(clip) || 'Generator'}`
        return resource(`clip ${clip.id}`, (id) => ({ name: 'effect', attributes: { id, name, uid } }))
      }
      const medium = mediumOf(clip, project.media)
      const kind = medium?.type ?? clip.type
      const length = secondsIn(clip, project) ?? clip.originalDuration
      const ownFormat = kind === 'audio' ? null : format(medium)
      return resource(source, (id) => ({
        name: 'asset',
        attributes: {
          id,
          name: sourceNameOf(clip, project.media),
          start: times.of(firstPictureOf(clip, project.media, project.fps)),
          duration: times.of(picturesIn(length || clip.duration + inPointOf(clip), project.fps)),
          format: ownFormat,
          hasVideo: kind === 'audio' ? '0' : '1',
          hasAudio: hasSound(kind, medium) ? '1' : '0',
        },
        content: [{ name: 'media-rep', attributes: { kind: 'original-media', src: addressOf(source) } }],
      }))
    },
    effect: ({ name, effectId }: EffectInstance) =>
      resource(`effect ${effectId}`, (id) => ({
        name: 'effect',
        attributes: { id, name: name || effectId, uid: `./effect/${effectId}` },
      })),
  }
}

/** A clip of the main storyline or a gap in it, with what lies over and under it. */
interface Stretch {
  from: number
  to: number
  placed: PlacedClip | null
  attached: { placed: PlacedClip; lane: number }[]
}

/** The clips of the main track without holes, as long as the whole film. */
function storyline(main: readonly PlacedClip[], end: number): Stretch[] {
  const stretches: Stretch[] = []
  let at = 0
  const fillTo = (frame: number) => {
    if (frame > at) stretches.push({ from: at, to: frame, placed: null, attached: [] })
  }
  for (const placed of main) {
    fillTo(placed.from)
    at = placed.to
    stretches.push({ from: placed.from, to: at, placed, attached: [] })
  }
  fillTo(end)
  return stretches
}

/** The timeline as an FCPXML document, for other editing programs. */
export function exportFCPXML(project: InterchangeProject): string {
  const { tracks, fps, height = 1080 } = project
  const projectName = project.projectName || 'Untitled'
  const times = timesAt(fps)
  const resources = createResources(project, times)
  let styles = 0

  function title(text: string): XmlElement[] {
    const id = `ts${++styles}`
    return [
      { name: 'text', content: [{ name: 'text-style', attributes: { ref: id }, content: text }] },
      { name: 'text-style-def', attributes: { id }, content: [{ name: 'text-style' }] },
    ]
  }

  /** Where a clip begins in its own time, and the map from that to its source, which has room for transitions. */
  function timeOf(placed: PlacedClip): { start: number; map: XmlElement[] } {
    const { clip, from, to, source } = placed
    if (!sourceOf(clip, project.media)) return { start: 0, map: [] }
    const pace = rateOf(clip)
    const origin = firstPictureOf(clip, project.media, fps)
    if (pace === 1) return { start: origin + source, map: [] }
    const count = to - from
    const length = frameNumber(mediumOf(clip, project.media)?.duration ?? 0, fps)
    const [first, last] = [sourceAt(placed, 0), sourceAt(placed, count)]
    const reach = (room: number) => (pace === 0 ? 0 : Math.max(0, Math.floor(room / Math.abs(pace))))
    const start = reach(pace > 0 ? first : length - first)
    const rest = reach(pace > 0 ? length - last : last)
    const point = (time: number, value: number): XmlElement => ({
      name: 'timept',
      attributes: { time: times.of(time), value: times.of(origin + value), interp: 'smooth2' },
    })
    const points = [point(0, first - start * pace), point(start + count + rest, last + rest * pace)]
    return { start, map: [{ name: 'timeMap', content: points }] }
  }

  const heard = new Set(tracks.filter(({ muted }) => !muted).flatMap(({ clips }) => clips))
  /** What a clip takes of a file with picture and sound, where that isn't both: its sound may play on a track below. */
  function partOf(clip: TimelineClip): 'audio' | 'video' | null {
    const medium = mediumOf(clip, project.media)
    if (medium?.type !== 'video' || medium.hasAudio === false) return null
    if (clip.type === 'audio') return 'audio'
    return heard.has(clip) && clipCarriesAudio(clip, medium) ? null : 'video'
  }

  function transformOf(clip: TimelineClip): XmlElement[] {
    const place = placeOf(clip, project)
    if (!place || isUnmoved(place)) return []
    const pair = (...values: number[]) => values.map((value) => Number(value.toFixed(4))).join(' ')
    const attributes = {
      // Percent of the frame's height, upwards.
      position: pair((100 * place.x) / height, (-100 * place.y) / height),
      scale: pair(place.scaleX, place.scaleY),
      rotation: pair(-place.rotation),
    }
    return [{ name: 'adjust-transform', attributes }]
  }

  function volumeOf(clip: TimelineClip): XmlElement[] {
    const { gain, ...fades } = levelOf(clip, project)
    const amount = `${Math.max(SILENCE_DB, 20 * Math.log10(gain)).toFixed(1)}dB`
    const content = (['fadeIn', 'fadeOut'] as const).flatMap((name) => {
      const frames = frameNumber(fades[name], fps)
      return frames > 0 ? [{ name, attributes: { type: 'linear', duration: times.of(frames) } }] : []
    })
    if (gain === 1 && content.length === 0) return []
    const param: XmlElement = { name: 'param', attributes: { name: 'amount', value: amount }, content }
    return [{ name: 'adjust-volume', attributes: { amount }, content: content.length > 0 ? [param] : [] }]
  }

  /** `offset` counts in whatever holds the clip; only clips that lie over or under others have a lane. */
  function clipElement(
    placed: PlacedClip,
    offset: number,
    attached: XmlElement[],
    lane?: number,
  ): XmlElement {
    const { clip, from, to } = placed
    const hasSource = sourceOf(clip, project.media) !== null
    const isSound = clip.type === 'audio'
    const { start, map } = timeOf(placed)
    const attributes = {
      ref: resources.clip(clip),
      name: clipName(clip) || (isSound ? 'Audio' : hasSource ? 'Clip' : 'Title'),
      lane,
      offset: times.of(offset),
      start: times.of(start),
      duration: times.of(to - from),
    }
    if (!hasSource) {
      const text = textOf(clip)
      const isTitle = clip.type === 'text'
      return {
        name: isTitle ? 'title' : 'video',
        attributes,
        content: [...(isTitle && text ? title(text) : []), ...attached],
      }
    }
    const effects = (clip.effectInstances ?? []).filter(({ enabled }) => enabled)
    const part = partOf(clip)
    const medium = mediumOf(clip, project.media)
    const hasOtherRate = timesAt(ownRate(medium, fps)).frame !== times.frame
    const isHeard = part !== 'video' && hasSound(medium?.type ?? clip.type, medium)
    return {
      name: 'asset-clip',
      attributes: {
        ...attributes,
        format: isSound ? null : resources.format(medium),
        tcFormat: 'NDF',
        srcEnable: part,
      },
      content: [
        // Others would play 24 pictures a second at 25 otherwise.
        ...(hasOtherRate ? [{ name: 'conform-rate', attributes: { scaleEnabled: '0' } }] : []),
        ...map,
        ...(isSound ? [] : transformOf(clip)),
        ...(isHeard ? volumeOf(clip) : []),
        ...attached,
        ...effects.map((effect) => ({
          name: 'filter-video',
          attributes: { ref: resources.effect(effect), name: effect.name || effect.effectId },
        })),
      ],
    }
  }

  const transitionElement = (transition: Transition, from: number, length: number): XmlElement => ({
    name: 'transition',
    attributes: {
      name: transitionKind(transition) || 'dissolve',
      offset: times.of(from),
      duration: times.of(length),
    },
  })

  function stretchElements({ from, to, placed, attached }: Stretch, index: number): XmlElement[] {
    // Attached clips count in the time of what they hang on.
    const origin = placed ? timeOf(placed).start : 0
    const hung = attached.map((other) =>
      clipElement(other.placed, origin + other.placed.from - from, [], other.lane),
    )
    if (placed) {
      const coming = comingOf(placed, stretches[index - 1]?.placed ?? null, fps)
      const leaving = leavingOf(placed, Boolean(stretches[index + 1]?.placed), fps)
      return [
        ...(coming
          ? [transitionElement(coming.transition, from - coming.before, coming.before + coming.after)]
          : []),
        clipElement(placed, from, hung),
        ...(leaving ? [transitionElement(leaving.transition, to - leaving.length, leaving.length)] : []),
      ]
    }
    const attributes = {
      name: 'Gap',
      offset: times.of(from),
      start: '0/1s',
      duration: times.of(to - from),
    }
    return [{ name: 'gap', attributes, content: hung }]
  }

  for (const clip of tracks.flatMap(({ clips }) => clips)) resources.clip(clip)
  const placedOn = (track: TimelineTrack) => placedClips(shownClips(track), fps)
  const [main, ...over] = pictureTracks(tracks)
  const under = tracks.filter(({ type, muted }) => type === 'audio' && !muted)
  const end = frameNumber(computeTracksDuration(tracks as TimelineTrack[]), fps)
  const stretches = storyline(main ? placedOn(main) : [], end || frameNumber(1, fps))
  const attach = (clips: readonly PlacedClip[], lane: number) => {
    for (const placed of clips) {
      const host = stretches.find(({ to }) => placed.from < to) ?? stretches.at(-1)!
      host.attached.push({ placed, lane })
    }
  }
  const used = (lanes: readonly TimelineTrack[]) => lanes.map(placedOn).filter((clips) => clips.length > 0)
  used(over).forEach((clips, i) => void attach(clips, i + 1))
  used(under).forEach((clips, i) => void attach(clips, -i - 1))
  const spine = stretches.flatMap(stretchElements)

  const sequence: XmlElement = {
    name: 'sequence',
    attributes: {
      format: 'r0',
      duration: times.of(end || frameNumber(EMPTY_SECONDS, fps)),
      tcStart: '0/1s',
      tcFormat: 'NDF',
    },
    content: [{ name: 'spine', content: spine }],
  }
  const document: XmlElement = {
    name: 'fcpxml',
    attributes: { version: '1.10' },
    content: [
      { name: 'resources', content: resources.elements },
      {
        name: 'library',
        content: [
          {
            name: 'event',
            attributes: { name: `${projectName} Event` },
            content: [{ name: 'project', attributes: { name: projectName }, content: [sequence] }],
          },
        ],
      },
    ],
  }
  return `<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE fcpxml>\n${xmlText(document)}`
}
