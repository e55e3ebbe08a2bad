import { clipPropertiesOf } from '../clipProperties'
import { graphicShape } from './graphicShape'
import {
  anyRecord,
  atMost,
  listOf,
  listOrNothing,
  mapOf,
  number,
  orElse,
  orNothing,
  record,
  type Shape,
  text,
  whole,
  words,
} from './shape'

/**
 * These three give fields, not a shape: numbers('x', 'y') is { x: number, y: number }. Where they
 * are spread decides whether the fields are needed or may be missing.
 */
const numbers = (...names: string[]) => Object.fromEntries(names.map((name) => [name, number]))
const texts = (...names: string[]) => Object.fromEntries(names.map((name) => [name, text]))
const all = (shape: Shape, ...names: string[]) => Object.fromEntries(names.map((name) => [name, shape]))

const point = whole(numbers('x', 'y'))
/**
 * The value isn't listed, so it passes untouched whatever it is; only time decides whether a
 * keyframe stays.
 */
const keyframe = whole(
  { time: number },
  { easing: text, bezierHandles: record(numbers('outX', 'outY', 'inX', 'inY')) },
)
/**
 * Holds one list for each name. Where something else stands in place of a list, that name alone is
 * dropped.
 */
const keyframes = mapOf(listOf(keyframe))

/**
 * Null is a proper answer here and stays. A transition needs its type but no duration; for a
 * crossfade it is the other way round.
 */
const transition = orNothing(
  whole({ type: text }, { duration: number, params: anyRecord, ...texts('name', 'id', 'presetId') }),
)
const crossfade = orNothing(whole({ duration: number }, { type: text }))
const animationPart = orNothing(
  whole({ presetId: text }, numbers('durationMs', 'delayMs', 'intensity', 'startMs', 'endMs')),
)

const effect = whole(
  {
    instanceId: text,
    effectId: text,
    name: orElse(text, ''),
    params: orElse(anyRecord, {}),
    keyframes: orElse(keyframes, {}),
  },
  { maskIds: listOf(text), headStart: number },
)

const vertex = whole(numbers('x', 'y'), numbers('inX', 'inY', 'outX', 'outY', 'feather'))
/**
 * A bad vertex goes alone and the mask keeps the others. Beyond 10,000 they are cut off: 10,500
 * vertices leave a loss of 500 under Maskenpunkt.
 */
const mask = whole(
  { id: text, name: orElse(text, 'Maske'), vertices: atMost(10_000, listOf(vertex), 'Maskenpunkt') },
  {
    keyframes: record({
      vertices: listOf(whole({ time: number, vertices: listOf(vertex) })),
    }),
    ...numbers('opacity', 'feather', 'expansion', 'firstVertexIndex'),
    mode: text,
  },
)

/**
 * Plain fields rather than a shape, so that the curve and the one inside its part can each add
 * their own optional ones.
 */
const points = { points: listOf(whole(numbers('t', 'v'))) }
/**
 * Needs all three fields. Without one of them the part goes and the curve stays, since part is
 * optional there.
 */
const curvePart = whole({ of: whole(points, { easing: text }), ...numbers('from', 'to') })
/**
 * Nothing is needed in it: a curve that can't be read is dropped, and the rate still holds.
 */
const speed = record({
  mode: text,
  rate: number,
  curve: whole(points, { easing: text, part: curvePart }),
  effect: whole({ type: text }, numbers('stutterCount', 'freezeDuration')),
  audio: anyRecord,
  transition: orNothing(whole({ effectId: text }, numbers('intensity', 'durationMs'))),
})

/**
 * Settings of the audio effects aren't looked into; only an entry that is no record goes.
 */
const audio = record({
  ...numbers('volume', 'pan', 'fadeIn', 'fadeOut', 'fadeInCut', 'fadeOutCut', 'clipGain'),
  ...all(listOf(keyframe), 'volumeKeyframes', 'panKeyframes'),
  effects: mapOf(anyRecord),
})

/**
 * Number fields take their names from clipPropertiesOf, so a property added to one of these groups
 * is checked here without a change. The text goes through words, which cuts it at 100,000 letters.
 */
const props = record({
  ...numbers(...clipPropertiesOf('place', 'opacity', 'stretch', 'space', 'light', 'sound'), 'fontSize'),
  text: words,
  ...texts('color', 'fontFamily', 'textAlign', 'appliedStylePresetId'),
  expressions: mapOf(whole({ type: text })),
  stabilizationKeyframes: keyframes,
  enhancedAudioSpan: orNothing(whole(numbers('from', 'to'))),
})

const marker = whole(
  { id: text, time: number },
  { ...texts('label', 'notes', 'color', 'category'), duration: number },
)

/**
 * Only id, start and duration can cost the clip, since type falls back to video. A start of '4'
 * becomes 4, while 'bald' makes the clip a loss. Any other field that doesn't fit goes alone.
 */
const clip = whole(
  { id: text, type: orElse(text, 'video'), start: number, duration: number },
  {
    ...numbers(
      'inPoint',
      'outPoint',
      'sourceIn',
      'sourceOut',
      'originalDuration',
      'reversedSourceIn',
      'reversedSourceOut',
    ),
    ...numbers('freezeSourceTime'),
    ...all(words, 'title', 'name', 'text'),
    ...texts('blendMode', 'notes', 'groupId', 'linkedClipId', 'linkedVideoClipId'),
    ...texts('compositionId', 'effectId', 'frameBlending', 'meshDensity', 'rating', 'trackMatteType'),
    ...all(orNothing(text), 'url', 'path', 'src', 'thumbnail', 'mediaId', 'reversedMediaPath', 'labelColor'),
    ...all(orNothing(text), 'parentClipId', 'essentialSoundType'),
    speed,
    timeRemap: whole({ keyframes: listOf(keyframe) }, { curveLength: number }),
    props,
    keyframes,
    sourceTextKeyframes: listOf(whole({ time: number, value: words })),
    animation: record(all(animationPart, 'in', 'out', 'loop', 'combo')),
    effectInstances: atMost(100, listOf(effect), 'Effekt'),
    effects: listOf(whole({ id: text, type: text }, { parameters: anyRecord })),
    ...all(transition, 'transitionIn', 'transitionOut', 'transition'),
    ...all(crossfade, 'crossfadeIn', 'crossfadeOut'),
    audio,
    bezierMasks: listOf(mask),
    paintStrokes: listOf(whole({ points: listOf(point), brush: anyRecord }, { frame: number })),
    puppetPins: listOf(whole({ id: text, ...numbers('x', 'y') })),
    stabilization: whole({ corrections: listOf(anyRecord) }),
    markers: listOf(marker),
    captionData: record({
      text: words,
      words: listOf(whole({ text, ...numbers('start', 'end') })),
      style: anyRecord,
      language: text,
    }),
    ...all(anyRecord, 'toneParams', 'effectParams', 'simpleColor'),
    graphicDocument: orNothing(graphicShape),
  },
)

/**
 * Missing clips make an empty track, but clips that are 7 or null cost the whole track, counted as
 * Spur. What goes from unsaid isn't counted, as that list has no name, though isWhole still turns
 * false.
 */
const track = whole(
  {
    id: text,
    name: orElse(text, 'Spur'),
    type: orElse(text, 'video'),
    clips: listOrNothing(listOf(clip, 'Clip')),
  },
  {
    gauge: number,
    labelColor: orNothing(text),
    automationKeyframes: mapOf(listOf(whole(numbers('time', 'value')))),
    unsaid: listOf(clip),
  },
)

/**
 * Needs no field, so a medium without an id stays in the list; only entries that are no records
 * are counted as Medium.
 */
const medium = record({
  id: text,
  name: text,
  type: text,
  ...numbers('size', 'duration', 'width', 'height', 'fps', 'frameRate'),
  ...all(orNothing(text), 'url', 'path', 'thumbnail', 'codec', 'pixelFormat', 'proxyPath', 'color'),
  ...all(anyRecord, 'traits', 'metadata', 'interpretation'),
  masterClipEffects: listOf(effect),
  fileMark: whole({ ...numbers('size', 'time'), looks: text }),
})

const size = whole(numbers('width', 'height'))
const composition = whole(
  {
    id: text,
    name: orElse(text, 'Komposition'),
    tracks: listOrNothing(listOf(track, 'Spur')),
    duration: orElse(number, 0),
    resolution: orElse(size, { width: 1920, height: 1080 }),
    frameRate: orElse(number, 30),
    backgroundColor: orElse(text, '#000000'),
  },
  {
    markers: listOf(marker, 'Marker'),
    ...all(orNothing(number), 'timelineInPoint', 'timelineOutPoint', 'workAreaIn', 'workAreaOut'),
  },
)
/**
 * Looks at the id alone; everything else in such an entry passes unread.
 */
const named = whole({ id: text })

/** The saved timeline, with every field that readers take for granted. */
export const timelineShape = whole(
  { tracks: listOf(track, 'Spur') },
  {
    media: listOf(medium, 'Medium'),
    ...numbers('duration', 'projectDuration', 'fps', 'zoom', 'scrollPosition', 'playheadPosition'),
    ...texts('version', 'saved_at', 'projectName', 'timelineDisplayMode'),
    ...all(orNothing(text), 'selectedClipId', 'captionExportMode'),
    ...all(orNothing(number), 'timelineInPoint', 'timelineOutPoint'),
    selectedClipIds: listOf(text),
    linkedPairs: listOf(whole(texts('videoClipId', 'audioClipId'), texts('id1', 'id2'))),
    trackControls: mapOf(record(numbers('height', 'volume'))),
    markers: listOf(marker, 'Marker'),
    backgroundExportQueue: listOf(named),
    loudnessTarget: orNothing(whole(numbers('targetLUFS'), { presetId: text, ...numbers('truePeakLimit') })),
    canvasSettings: record({
      ...texts('aspectRatio', 'backgroundColor'),
      backgroundImage: orNothing(text),
      ...numbers('backgroundBlur', 'width', 'height', 'fps'),
    }),
    editorExtensions: record({
      compositions: listOf(composition, 'Komposition'),
      backgroundLayers: listOf(
        whole({ id: text }, { color: text, ...numbers('width', 'height', 'opacity') }),
      ),
      mediaBins: listOf(
        whole(
          { id: text, name: orElse(text, 'Ordner'), mediaIds: orElse(listOf(text), []) },
          { parentId: orNothing(text) },
        ),
      ),
      ...all(listOf(named), 'smartBins', 'reviewComments', 'essentialGraphics', 'guides'),
      ...all(listOf(anyRecord), 'submixBuses', 'masterTextStyles'),
      sourceMarks: mapOf(record(all(orNothing(number), 'in', 'out', 'playhead'))),
      masterBusEffects: whole({ inserts: listOf(orNothing(anyRecord)) }),
      ...all(orNothing(number), 'workAreaIn', 'workAreaOut'),
      toolbarConfig: whole({ hiddenGroups: listOf(text) }),
      graphicDocument: orNothing(graphicShape),
      lutTables: mapOf(whole({ size: number, codes: text })),
    }),
  },
)
