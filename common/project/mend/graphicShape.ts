import { isRecord } from '@/common/basics'
import {
  anyRecord,
  listOf,
  listOrNothing,
  number,
  orElse,
  orNothing,
  record,
  type Shape,
  text,
} from './shape'

const numbers = listOf(number)

const pair: Shape = (value, report) => {
  const sound = numbers(value, report) as number[] | undefined
  return sound && sound.length >= 2 ? sound : undefined
}

const pairs = listOf(pair)
const path = record({ vertices: pairs, inTangents: pairs, outTangents: pairs }, [
  'vertices',
  'inTangents',
  'outTangents',
])

/** A number, a text, several numbers or a path. */
const value: Shape = (given, report) => {
  if (typeof given === 'string' || Number.isFinite(given)) return given
  return (Array.isArray(given) ? numbers : path)(given, report)
}

const ease = orElse(record({ speed: number, influence: number }, ['speed', 'influence']), {
  speed: 0,
  influence: 100 / 3,
})
const interpolation = orElse(text, 'linear')

const key = record(
  {
    id: text,
    t: number,
    v: value,
    inInterp: interpolation,
    outInterp: interpolation,
    easeIn: ease,
    easeOut: ease,
    spatial: record({ inTangent: numbers, outTangent: numbers }, ['inTangent', 'outTangent']),
  },
  ['id', 't', 'v', 'inInterp', 'outInterp', 'easeIn', 'easeOut'],
)

const named = { uid: text, matchName: text, name: orElse(text, '') }

const leaf = record(
  { ...named, value, keys: listOrNothing(listOf(key)), dims: orElse(number, 1), expression: anyRecord },
  ['uid', 'matchName', 'name', 'value', 'keys', 'dims'],
)

const property: Shape = (entry, report) =>
  (isRecord(entry) && 'children' in entry ? group : leaf)(entry, report)

const group = record({ ...named, children: listOf(property) }, ['uid', 'matchName', 'name', 'children'])

const SWITCHES = { visible: true, solo: false, locked: false, shy: false, fx: true }

const layer = record(
  {
    id: text,
    name: orElse(text, 'Ebene'),
    kind: text,
    inPoint: number,
    outPoint: number,
    startTime: orElse(number, 0),
    stretch: number,
    switches: orElse(anyRecord, SWITCHES),
    blendMode: orElse(text, 'normal'),
    trackMatte: orNothing(record({ layerId: text, mode: text }, ['layerId', 'mode'])),
    parentId: orNothing(text),
    root: group,
    label: orElse(number, 0),
    source: anyRecord,
  },
  ['id', 'name', 'kind', 'inPoint', 'outPoint', 'startTime', 'switches', 'blendMode', 'root', 'label'],
)

const comp = record(
  {
    width: number,
    height: number,
    fps: orElse(record({ num: number, den: number }, ['num', 'den']), { num: 30, den: 1 }),
    duration: number,
    background: orElse(text, 'transparent'),
    workArea: orElse(pair, [0, 0]),
    layers: listOrNothing(listOf(layer, 'Ebene')),
    motionBlur: anyRecord,
  },
  ['width', 'height', 'fps', 'duration', 'background', 'workArea', 'layers'],
)

const document = record(
  {
    settings: orElse(record({ activeCompId: orNothing(text) }), { activeCompId: null }),
    items: listOf(
      record({ id: text, name: orElse(text, 'Komposition'), kind: text, comp }, [
        'id',
        'name',
        'kind',
        'comp',
      ]),
      'Komposition',
    ),
  },
  ['settings', 'items'],
)

/** A graphic, with everything that is read of it without a further look. One that can't be read is a loss. */
export const graphicShape: Shape = (saved, report) => {
  const sound = document(saved, report)
  if (sound === undefined && Object.keys(saved ?? {}).length > 0) {
    report.losses.Grafik = (report.losses.Grafik ?? 0) + 1
    report.isWhole = false
  }
  return sound
}
