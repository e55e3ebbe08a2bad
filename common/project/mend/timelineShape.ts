import { clipPropertiesOf } from '../clipProperties'
import { graphicShape } from './graphicShape'
import {
  anyRecord,
  listOf,
  listOrNothing,
  mapOf,
  number,
  orElse,
  orNothing,
  record,
  type Shape,
  text,
  words,
} from './shape'

const numbers = (...names: string[]) => Object.fromEntries(names.map((name) => [name, number]))
const texts = (...names: string[]) => Object.fromEntries(names.map((name) => [name, text]))
const all = (shape: Shape, ...names: string[]) => Object.fromEntries(names.map((name) => [name, shape]))

const point = record(numbers('x', 'y'), ['x', 'y'])
const keyframe = record(
  { time: number, easing: text, bezierHandles: record(numbers('outX', 'outY', 'inX', 'inY')) },
  ['time'],
)
const keyframes = mapOf(listOf(keyframe))

const transition = orNothing(
  record({ type: text, duration: number, params: anyRecord, ...texts('name', 'id', 'presetId') }, ['type']),
)
const crossfade = orNothing(record({ duration: number, type: text }, ['duration']))
const animationPart = orNothing(
  record({ presetId: text, ...numbers('durationMs', 'delayMs', 'intensity', 'startMs', 'endMs') }, [
    'presetId',
  ]),
)

const effect = record(
  {
    instanceId: text,
    effectId: text,
    name: orElse(text, ''),
    params: orElse(anyRecord, {}),
    keyframes: orElse(keyframes, {}),
    maskIds: listOf(text),
    headStart: number,
  },
  ['instanceId', 'effectId', 'name', 'params', 'keyframes'],
)

const vertex = record(numbers('x', 'y', 'inX', 'inY', 'outX', 'outY', 'feather'), ['x', 'y'])
const mask = record(
  {
    id: text,
    name: orElse(text, 'Maske'),
    vertices: listOf(vertex),
    keyframes: record({
      vertices: listOf(record({ time: number, vertices: listOf(vertex) }, ['time', 'vertices'])),
    }),
    ...numbers('opacity', 'feather', 'expansion', 'firstVertexIndex'),
    mode: text,
  },
  ['id', 'name', 'vertices'],
)

const speedCurve = { points: listOf(record(numbers('t', 'v'), ['t', 'v'])), easing: text }
const speed = record({
  mode: text,
  rate: number,
  curve: record(
    {
      ...speedCurve,
      part: record({ of: record(speedCurve, ['points']), ...numbers('from', 'to') }, ['of', 'from', 'to']),
    },
    ['points'],
  ),
  effect: record({ type: text, ...numbers('stutterCount', 'freezeDuration') }, ['type']),
  audio: anyRecord,
  transition: orNothing(record({ effectId: text, ...numbers('intensity', 'durationMs') }, ['effectId'])),
})

const audio = record({
  ...numbers('volume', 'pan', 'fadeIn', 'fadeOut', 'fadeInCut', 'fadeOutCut', 'clipGain'),
  ...all(listOf(keyframe), 'volumeKeyframes', 'panKeyframes'),
  effects: mapOf(anyRecord),
})

const props = record({
  ...numbers(...clipPropertiesOf('place', 'opacity', 'stretch', 'space', 'light', 'sound'), 'fontSize'),
  text: words,
  ...texts('color', 'fontFamily', 'textAlign', 'appliedStylePresetId'),
  expressions: mapOf(record({ type: text }, ['type'])),
  stabilizationKeyframes: keyframes,
  enhancedAudioSpan: orNothing(record(numbers('from', 'to'), ['from', 'to'])),
})

const marker = record(
  { id: text, time: number, ...texts('label', 'notes', 'color', 'category'), duration: number },
  ['id', 'time'],
)

const clip = record(
  {
    id: text,
    type: orElse(text, 'video'),
    start: number,
    duration: number,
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
    ...all(orNothing(text), 'mediaId', 'url', 'path', 'src', 'thumbnail', 'reversedMediaPath', 'labelColor'),
    ...all(orNothing(text), 'parentClipId', 'essentialSoundType'),
    speed,
    timeRemap: record({ keyframes: listOf(keyframe), curveLength: number }, ['keyframes']),
    props,
    keyframes,
    sourceTextKeyframes: listOf(record({ time: number, value: words }, ['time', 'value'])),
    animation: record(all(animationPart, 'in', 'out', 'loop', 'combo')),
    effectInstances: listOf(effect),
    effects: listOf(record({ id: text, type: text, parameters: anyRecord }, ['id', 'type'])),
    ...all(transition, 'transitionIn', 'transitionOut', 'transition'),
    ...all(crossfade, 'crossfadeIn', 'crossfadeOut'),
    audio,
    bezierMasks: listOf(mask),
    paintStrokes: listOf(
      record({ frame: number, points: listOf(point), brush: anyRecord }, ['points', 'brush']),
    ),
    puppetPins: listOf(record({ id: text, ...numbers('x', 'y') }, ['id', 'x', 'y'])),
    stabilization: record({ corrections: listOf(anyRecord) }, ['corrections']),
    markers: listOf(marker),
    captionData: record({
      text: words,
      words: listOf(record({ text, ...numbers('start', 'end') }, ['text', 'start', 'end'])),
      style: anyRecord,
      language: text,
    }),
    ...all(anyRecord, 'toneParams', 'effectParams', 'simpleColor'),
    graphicDocument: orNothing(graphicShape),
  },
  ['id', 'type', 'start', 'duration'],
)

const track = record(
  {
    id: text,
    name: orElse(text, 'Spur'),
    type: orElse(text, 'video'),
    clips: listOrNothing(listOf(clip, 'Clip')),
    gauge: number,
    labelColor: orNothing(text),
    automationKeyframes: mapOf(listOf(record(numbers('time', 'value'), ['time', 'value']))),
    unsaid: listOf(clip),
  },
  ['id', 'name', 'type', 'clips'],
)

const medium = record({
  id: text,
  name: text,
  type: text,
  ...numbers('size', 'duration', 'width', 'height', 'fps', 'frameRate'),
  ...all(orNothing(text), 'url', 'path', 'thumbnail', 'codec', 'pixelFormat', 'proxyPath', 'color'),
  ...all(anyRecord, 'traits', 'metadata', 'interpretation'),
  masterClipEffects: listOf(effect),
  fileMark: record({ ...numbers('size', 'time'), looks: text }, ['size', 'time', 'looks']),
})

const size = record(numbers('width', 'height'), ['width', 'height'])
const composition = record(
  {
    id: text,
    name: orElse(text, 'Komposition'),
    tracks: listOrNothing(listOf(track, 'Spur')),
    duration: orElse(number, 0),
    resolution: orElse(size, { width: 1920, height: 1080 }),
    frameRate: orElse(number, 30),
    backgroundColor: orElse(text, '#000000'),
    markers: listOf(marker, 'Marker'),
    ...all(orNothing(number), 'timelineInPoint', 'timelineOutPoint', 'workAreaIn', 'workAreaOut'),
  },
  ['id', 'name', 'tracks', 'duration', 'resolution', 'frameRate', 'backgroundColor'],
)
const named = record({ id: text }, ['id'])

/** The saved timeline, with every field that readers take for granted. */
export const timelineShape = record(
  {
    tracks: listOf(track, 'Spur'),
    media: listOf(medium, 'Medium'),
    ...numbers('duration', 'projectDuration', 'fps', 'zoom', 'scrollPosition', 'playheadPosition'),
    ...texts('version', 'saved_at', 'projectName', 'timelineDisplayMode'),
    ...all(orNothing(text), 'selectedClipId', 'captionExportMode'),
    ...all(orNothing(number), 'timelineInPoint', 'timelineOutPoint'),
    selectedClipIds: listOf(text),
    linkedPairs: listOf(
      record(texts('id1', 'id2', 'videoClipId', 'audioClipId'), ['videoClipId', 'audioClipId']),
    ),
    trackControls: mapOf(record({ ...numbers('height', 'volume') })),
    markers: listOf(marker, 'Marker'),
    backgroundExportQueue: listOf(named),
    loudnessTarget: orNothing(
      record({ presetId: text, ...numbers('targetLUFS', 'truePeakLimit') }, ['targetLUFS']),
    ),
    canvasSettings: record({
      ...texts('aspectRatio', 'backgroundColor'),
      backgroundImage: orNothing(text),
      ...numbers('backgroundBlur', 'width', 'height', 'fps'),
    }),
    editorExtensions: record({
      compositions: listOf(composition, 'Komposition'),
      backgroundLayers: listOf(
        record({ id: text, color: text, ...numbers('width', 'height', 'opacity') }, ['id']),
      ),
      mediaBins: listOf(
        record(
          {
            id: text,
            name: orElse(text, 'Ordner'),
            mediaIds: orElse(listOf(text), []),
            parentId: orNothing(text),
          },
          ['id', 'name', 'mediaIds'],
        ),
      ),
      ...all(listOf(named), 'smartBins', 'reviewComments', 'essentialGraphics', 'guides'),
      ...all(listOf(anyRecord), 'submixBuses', 'masterTextStyles'),
      sourceMarks: mapOf(record(all(orNothing(number), 'in', 'out', 'playhead'))),
      masterBusEffects: record({ inserts: listOf(orNothing(anyRecord)) }, ['inserts']),
      ...all(orNothing(number), 'workAreaIn', 'workAreaOut'),
      toolbarConfig: record({ hiddenGroups: listOf(text) }, ['hiddenGroups']),
      graphicDocument: orNothing(graphicShape),
      lutTables: mapOf(record({ size: number, codes: text }, ['size', 'codes'])),
    }),
  },
  ['tracks'],
)
