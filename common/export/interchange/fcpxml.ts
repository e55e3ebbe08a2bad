import { clipCarriesAudio } from '@/common/audio'
import {
  computeTracksDuration,
  type EffectInstance,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import {
  addressOf,
  clipName,
  type InterchangeProject,
  inPointOf,
  mediumOf,
  pictureTracks,
  rateOf,
  shownClips,
  sourceNameOf,
  sourceOf,
  wholeRate,
} from './source'
import { type XmlElement, xmlText } from './xml'

const LEAST_GAP = 0.001
const STANDARD_TRANSITION = 0.5
const EMPTY_SECONDS = 10

/** Television's rates are a thousandth slower than whole ones: 30000/1001. */
const isSlowed = (fps: number) => Math.abs(fps - Math.round(fps)) > 0.005

/** Times as fractions, always on a frame. */
function timesAt(fps: number) {
  const rate = wholeRate(fps)
  const [frame, second] = isSlowed(fps) ? [1001, rate * 1000] : [1000, rate * 1000]
  return {
    frame: isSlowed(fps) ? `${frame}/${second}s` : `1/${rate}s`,
    of: (time: number) =>
      `${Math.round((Math.max(0, Number.isFinite(time) ? time : 0) * second) / frame) * frame}/${second}s`,
  }
}

type Times = ReturnType<typeof timesAt>

const hasSound = (kind: string, medium?: { hasAudio?: boolean }) =>
  kind === 'audio' || (kind === 'video' && medium?.hasAudio !== false)

/** Files, generators and effects, each once. */
function createResources(project: InterchangeProject, times: Times) {
  const elements: XmlElement[] = []
  const ids = new Map<string, string>()
  const resource = (key: string, make: (id: string) => XmlElement) => {
    let id = ids.get(key)
    if (!id) {
      id = `r${ids.size + 2}`
      ids.set(key, id)
      elements.push(make(id))
    }
    return id
  }
  return {
    elements,
    clip(clip: TimelineClip): string {
      const source = sourceOf(clip, project.media)
      if (!source) {
        const name = clipName(clip) || clip.type
        const uid = `./${clip.type}/${clipName(clip) || 'Generator'}`
        return resource(`clip ${clip.id}`, (id) => ({ name: 'effect', attributes: { id, name, uid } }))
      }
      const medium = mediumOf(clip, project.media)
      const kind = medium?.type ?? clip.type
      const length = medium?.duration ?? clip.originalDuration
      return resource(source, (id) => ({
        name: 'asset',
        attributes: {
          id,
          name: sourceNameOf(clip, project.media),
          start: '0/1s',
          duration: times.of(length || clip.duration + inPointOf(clip)),
          format: kind === 'audio' ? null : 'r0',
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
  start: number
  end: number
  clip: TimelineClip | null
  attached: { clip: TimelineClip; lane: number }[]
}

/** The clips of the main track without holes, as long as the whole film. */
function storyline(main: TimelineTrack | undefined, end: number): Stretch[] {
  const stretches: Stretch[] = []
  let at = 0
  const fillTo = (time: number) => {
    if (time - at > LEAST_GAP) stretches.push({ start: at, end: time, clip: null, attached: [] })
  }
  for (const clip of main ? shownClips(main) : []) {
    fillTo(clip.start)
    at = clip.start + clip.duration
    stretches.push({ start: clip.start, end: at, clip, attached: [] })
  }
  fillTo(stretches.length > 0 ? end : Math.max(end, 1))
  return stretches
}

/** The timeline as an FCPXML document, for other editing programs. */
export function exportFCPXML(project: InterchangeProject): string {
  const { tracks, fps, width = 1920, height = 1080 } = project
  const projectName = project.projectName || 'Untitled'
  const times = timesAt(fps)
  const resources = createResources(project, times)
  let styles = 0

  function speedMap(clip: TimelineClip): XmlElement[] {
    const rate = rateOf(clip)
    const point = (time: string, value: string): XmlElement => ({
      name: 'timept',
      attributes: { time, value, interp: 'smooth2' },
    })
    const { duration } = clip
    const at = (pace: number) => times.of(duration * Math.max(0, pace))
    return rate === 1
      ? []
      : [
          {
            name: 'timeMap',
            content: [point('0/1s', rate < 0 ? at(-rate) : '0/1s'), point(times.of(duration), at(rate))],
          },
        ]
  }

  function title(text: string): XmlElement[] {
    const id = `ts${++styles}`
    return [
      { name: 'text', content: [{ name: 'text-style', attributes: { ref: id }, content: text }] },
      { name: 'text-style-def', attributes: { id }, content: [{ name: 'text-style' }] },
    ]
  }

  const heard = new Set(tracks.filter(({ muted }) => !muted).flatMap(({ clips }) => clips))
  /** What a clip takes of a file with picture and sound, where that isn't both: its sound may play on a track below. */
  function partOf(clip: TimelineClip): 'audio' | 'video' | null {
    const medium = mediumOf(clip, project.media)
    if (medium?.type !== 'video' || medium.hasAudio === false) return null
    if (clip.type === 'audio') return 'audio'
    return heard.has(clip) && clipCarriesAudio(clip, medium) ? null : 'video'
  }

  /** `offset` is the time in whatever holds the clip; only clips that lie over or under others have a lane. */
  function clipElement(
    clip: TimelineClip,
    offset: number,
    attached: XmlElement[],
    lane?: number,
  ): XmlElement {
    const hasSource = sourceOf(clip, project.media) !== null
    const isSound = clip.type === 'audio'
    const placed = {
      ref: resources.clip(clip),
      name: clipName(clip) || (isSound ? 'Audio' : hasSource ? 'Clip' : 'Title'),
      lane,
      offset: times.of(offset),
      start: times.of(hasSource ? inPointOf(clip) : 0),
      duration: times.of(clip.duration),
    }
    if (!hasSource) {
      const text = clip.props?.text || clip.text
      const isTitle = clip.type === 'text'
      return {
        name: isTitle ? 'title' : 'video',
        attributes: placed,
        content: [...(isTitle && text ? title(text) : []), ...attached],
      }
    }
    const effects = (clip.effectInstances ?? []).filter(({ enabled }) => enabled)
    return {
      name: 'asset-clip',
      attributes: { ...placed, format: isSound ? null : 'r0', tcFormat: 'NDF', srcEnable: partOf(clip) },
      content: [
        ...speedMap(clip),
        ...attached,
        ...effects.map((effect) => ({
          name: 'filter-video',
          attributes: { ref: resources.effect(effect), name: effect.name || effect.effectId },
        })),
      ],
    }
  }

  function transitionElement({ start, transitionIn, transition }: TimelineClip): XmlElement[] {
    const { type, duration } = transitionIn ?? transition ?? {}
    if (!type) return []
    const length = duration || STANDARD_TRANSITION
    const offset = times.of(start - length / 2)
    return [{ name: 'transition', attributes: { name: type, offset, duration: times.of(length) } }]
  }

  function stretchElements({ start, end, clip, attached }: Stretch): XmlElement[] {
    // Attached clips count in the time of what they hang on.
    const origin = clip && sourceOf(clip, project.media) ? inPointOf(clip) : 0
    const hung = attached.map((other) =>
      clipElement(other.clip, origin + other.clip.start - start, [], other.lane),
    )
    if (clip) return [...transitionElement(clip), clipElement(clip, start, hung)]
    const attributes = {
      name: 'Gap',
      offset: times.of(start),
      start: '0/1s',
      duration: times.of(end - start),
    }
    return [{ name: 'gap', attributes, content: hung }]
  }

  for (const clip of tracks.flatMap(({ clips }) => clips)) resources.clip(clip)
  const [main, ...over] = pictureTracks(tracks)
  const under = tracks.filter(({ type, muted }) => type === 'audio' && !muted)
  const end = computeTracksDuration(tracks as TimelineTrack[])
  const stretches = storyline(main, end)
  const attach = (track: TimelineTrack, lane: number) => {
    for (const clip of shownClips(track)) {
      const host = stretches.find((stretch) => clip.start < stretch.end - LEAST_GAP) ?? stretches.at(-1)!
      host.attached.push({ clip, lane })
    }
  }
  const used = (track: TimelineTrack) => shownClips(track).length > 0
  over.filter(used).forEach((track, i) => void attach(track, i + 1))
  under.filter(used).forEach((track, i) => void attach(track, -i - 1))
  const spine = stretches.flatMap(stretchElements)

  const format: XmlElement = {
    name: 'format',
    attributes: {
      id: 'r0',
      name: `FFVideoFormat${width}x${height}p${wholeRate(fps)}`,
      frameDuration: times.frame,
      width,
      height,
    },
  }
  const sequence: XmlElement = {
    name: 'sequence',
    attributes: { format: 'r0', duration: times.of(end || EMPTY_SECONDS), tcStart: '0/1s', tcFormat: 'NDF' },
    content: [{ name: 'spine', content: spine }],
  }
  const document: XmlElement = {
    name: 'fcpxml',
    attributes: { version: '1.10' },
    content: [
      { name: 'resources', content: [format, ...resources.elements] },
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
