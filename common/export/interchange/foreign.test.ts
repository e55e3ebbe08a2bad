import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import {
  documentGaps,
  exportEDL,
  exportFCPXML,
  exportOMF,
  exportOTIO,
  type InterchangeProject,
} from './index'

// Documents are read by the public rules of their formats here, never with anything that wrote them.

interface Shot {
  /** Pictures of the film. */
  from: number
  to: number
  /** The picture of its source that it begins with. */
  source: number
}

const EXACT: Record<number, number> = { 23.976: 24000 / 1001, 29.97: 30000 / 1001, 59.94: 60000 / 1001 }

/** Labels with a semicolon skip the first ones of each minute but every tenth. */
function frameOf(label: string, fps: number): number {
  const [hours = 0, minutes = 0, seconds = 0, frames = 0] = label.split(/[:;]/).map(Number)
  const nominal = Math.round(fps)
  const all = hours * 60 + minutes
  const skipped = label.includes(';') ? (nominal / 15) * (all - Math.floor(all / 10)) : 0
  return (all * 60 + seconds) * nominal + frames - skipped
}

interface EdlEvent extends Shot {
  reel: string
  field: string
  edit: string
}

/** As strict readers: both lengths of an event are equal, and nothing lies over anything on its channel. */
function readEdl(text: string, fps: number): EdlEvent[] {
  const isDropFrame = text.includes('FCM: DROP FRAME')
  const ends = new Map<string, number>()
  return text.split('\r\n').flatMap((line) => {
    if (!/^\d{3} /.test(line)) return []
    const [, reel = '', field = '', ...rest] = line.trim().split(/\s+/)
    const labels = rest.splice(-4)
    expect(labels.every((label) => label.includes(';') === isDropFrame)).toBe(true)
    const [source = 0, sourceEnd = 0, from = 0, to = 0] = labels.map((label) => frameOf(label, fps))
    expect(sourceEnd - source, line).toBe(to - from)
    expect(from, line).toBeGreaterThanOrEqual(ends.get(field) ?? 0)
    ends.set(field, to)
    return [{ reel, field, edit: rest.join(' '), from, to, source }]
  })
}

interface OtioNode {
  OTIO_SCHEMA: string
  kind: string
  children: OtioNode[]
  source_range: { start_time: { value: number }; duration: { value: number; rate: number } }
}

/** A track is as long as all that is in it: nothing there says where it begins. */
function readOtio(project: InterchangeProject): Shot[][] {
  const { tracks } = JSON.parse(JSON.stringify(exportOTIO(project))) as { tracks: OtioNode }
  return tracks.children.map(({ children }) => {
    let at = 0
    return children.flatMap(({ OTIO_SCHEMA, source_range }) => {
      const from = at
      at += source_range.duration.value
      return OTIO_SCHEMA === 'Clip.1' ? [{ from, to: at, source: source_range.start_time.value }] : []
    })
  })
}

interface Element {
  tag: string
  at: Record<string, string>
  text: string
  in: Element[]
}

const PARSE = `import json, sys, xml.etree.ElementTree as t
see = lambda e: {'tag': e.tag, 'at': e.attrib, 'text': e.text or '', 'in': [see(c) for c in e]}
print(json.dumps(see(t.fromstring(sys.stdin.buffer.read()))))`
const readXml = (input: string): Element =>
  JSON.parse(execFileSync('python3', ['-c', PARSE], { input, encoding: 'utf8', maxBuffer: 2 ** 28 }))
const all = (element: Element, tag: string): Element[] =>
  element.in.flatMap((child) => [...(child.tag === tag ? [child] : []), ...all(child, tag)])

function seconds(time = '0s'): number {
  const [part = 0, whole = 1] = time.replace('s', '').split('/').map(Number)
  return part / whole
}

/** The clips of the main storyline. What plays at another speed has a time of its own, in which its start counts. */
function readFcpxml(text: string): Shot[] {
  const document = readXml(text)
  const frame = seconds(all(document, 'format')[0]!.at.frameDuration)
  const whole = (time: number) => {
    const frames = time / frame
    expect(Math.abs(frames - Math.round(frames))).toBeLessThan(1e-3)
    return Math.round(frames)
  }
  let at = 0
  return all(document, 'spine')[0]!.in.flatMap((element) => {
    if (element.tag === 'transition') return []
    const from = whole(seconds(element.at.offset))
    expect(from).toBe(at)
    at = from + whole(seconds(element.at.duration))
    if (element.tag !== 'asset-clip') return []
    const start = seconds(element.at.start)
    const points = all(element, 'timept').map(({ at: { time, value } }) => [seconds(time), seconds(value)])
    if (points.length === 0) return [{ from, to: at, source: whole(start) }]
    const [[t0 = 0, v0 = 0] = [], [t1 = 0, v1 = 0] = []] = points
    expect(start).toBeGreaterThanOrEqual(t0)
    expect(start + seconds(element.at.duration)).toBeLessThan(t1 + frame / 2)
    return [{ from, to: at, source: whole(v0 + ((v1 - v0) * (start - t0)) / (t1 - t0)) }]
  })
}

const media = [
  { id: 'film', name: 'Film.mp4', type: 'video' as const, url: '/film.mp4', duration: 7200, hasAudio: false },
]
const track = (id: string, type: TimelineTrack['type'], clips: TimelineClip[]): TimelineTrack => ({
  id,
  name: id,
  type,
  clips,
})
const shot = (
  id: string,
  start: number,
  duration: number,
  more: Partial<TimelineClip> = {},
): TimelineClip => ({
  id,
  type: 'video',
  mediaId: 'film',
  start,
  duration,
  ...more,
})

/** 400 shots, of which some don't end on a picture. */
function longCut(fps: number): { project: InterchangeProject; expected: Shot[] } {
  const exact = EXACT[fps] ?? fps
  const clips: TimelineClip[] = []
  const expected: Shot[] = []
  let at = 0
  for (let i = 0; i < 400; i++) {
    const duration = i % 3 ? (131 + (i % 17)) / exact : 5.013 + (i % 7) / 10
    const source = 100 + ((i * 37) % 3000)
    clips.push(shot(`${i}`, at, duration, { inPoint: source / exact }))
    expected.push({ from: Math.round(at * exact), to: Math.round((at + duration) * exact), source })
    at += duration
  }
  return { project: { fps, media, tracks: [track('film', 'video', clips)] }, expected }
}

test.each([23.976, 25, 29.97, 59.94])(
  '400 shots at %f fps are found at their pictures by every program',
  (fps) => {
    const { project, expected } = longCut(fps)
    const listed = readEdl(exportEDL(project), fps)
    expect(listed.map(({ from, to, source }) => ({ from, to, source }))).toEqual(expected)
    expect(readOtio(project)).toEqual([expected])
    expect(readFcpxml(exportFCPXML(project))).toEqual(expected)
  },
)

test('a whole film of another rate does not outlast its file', () => {
  const clip = shot('a', 20.012, 5.005)
  const whole = media.map((medium) => ({ ...medium, duration: 5.005 }))
  const project = { media: whole, fps: 30, tracks: [track('film', 'video', [clip])] }
  const lengths = [...exportFCPXML(project).matchAll(/<asset(?:-clip)? [^>]*duration="(\d+)/g)]
  expect(lengths.map(([, length]) => length)).toEqual(['151000', '151000'])
  const found = JSON.stringify(exportOTIO(project)).match(
    /"duration":\{"OTIO_SCHEMA":"RationalTime.1","value":151,/g,
  )
  expect(found).toHaveLength(2)
})

const copy = { isReversed: true, reversedMediaPath: '/copy.mp4', reversedSourceIn: 10, reversedSourceOut: 20 }

test.each<[string, Partial<TimelineClip>, number]>([
  ['at double speed', { inPoint: 12.04, speed: { rate: 2 } }, 12.04],
  ['at half speed', { inPoint: 1.6, speed: { rate: 0.5 } }, 1.6],
  ['backwards', { ...copy, inPoint: 10 }, 20],
  ['frozen', { isFreezeFrame: true, freezeSourceTime: 33 }, 33],
])('a clip %s shows the same pictures elsewhere', (_, more, begin) => {
  const project = { media, fps: 25, tracks: [track('film', 'video', [shot('a', 2, 3, more)])] }
  expect(readFcpxml(exportFCPXML(project))).toEqual([{ from: 50, to: 125, source: begin * 25 }])
})

test('a dissolve takes as much of both shots as in the film, and the clip behind it stays', () => {
  const transition = { type: 'crossfade', duration: 0.4 }
  const clips = [
    shot('A', 0, 6, { transitionOut: transition }),
    shot('B', 6, 4, { transitionIn: transition, inPoint: 2 }),
    shot('C', 10, 5),
  ]
  const project = { media, fps: 25, tracks: [track('film', 'video', clips)] }
  expect(
    readEdl(exportEDL(project), 25).map(({ edit, from, to, source }) => [edit, from, to, source]),
  ).toEqual([
    ['C', 0, 140, 0],
    ['C', 140, 140, 140],
    ['D 020', 140, 250, 40],
    ['C', 250, 375, 0],
  ])
  const [{ at }] = all(readXml(exportFCPXML(project)), 'transition') as [Element]
  expect([at.offset, at.duration].map((time) => seconds(time))).toEqual([5.6, 0.8])
  const lost = 'Übergänge fehlen in der Datei, dort stehen Schnitte vor: B.'
  const gapsWith = (type: string) => {
    const [first, second, ...others] = clips
    const changed = [
      { ...first!, transitionOut: { ...transition, type } },
      { ...second!, title: 'B', transitionIn: { ...transition, type } },
      ...others,
    ]
    const tracks = [track('film', 'video', changed)]
    return ['edl', 'fcpxml', 'otio'].map((format) => documentGaps(format, { ...project, tracks }))
  }
  expect(gapsWith('crossfade')).toEqual([[], [], [lost]])
  expect(gapsWith('zoom')).toEqual([[lost], [], [lost]])
})

test('films of cameras are found by the clock that runs in them', () => {
  const film = { ...media[0]!, fps: 29.97, timecode: '14:22:10;05' }
  const begin = frameOf(film.timecode, 29.97)
  const clips = [shot('A', 0, 2, { inPoint: 3 }), shot('B', 2, 2, { inPoint: 3, speed: { rate: 2 } })]
  const project = { media: [film], fps: 29.97, tracks: [track('film', 'video', clips)] }
  const first = begin + 90
  expect(readEdl(exportEDL(project), 29.97).map(({ source }) => source)).toEqual([first, first])
  expect(readOtio(project)[0]!.map(({ source }) => source)).toEqual([first, first])
  expect(readFcpxml(exportFCPXML(project)).map(({ source }) => source)).toEqual([first, first])
  expect(seconds(all(readXml(exportFCPXML(project)), 'asset')[0]!.at.start)).toBeCloseTo(
    (begin * 1001) / 30000,
  )
})

test.each([
  ['14:00:00:00', 23.976, 29.97, '14:00:03;00'],
  ['14:00:00:00', 25, 29.97, '14:00:03;00'],
  ['14:00:00:00', 29.97, 29.97, '14:00:03;00'],
  ['14:00:00;00', 29.97, 25, '14:00:03:00'],
  ['23:59:58:12', 25, 25, '00:00:01:12'],
])(
  'a camera that began at %s with %f pictures is found in a list at %f by %s',
  (timecode, own, fps, label) => {
    const clips = [shot('A', 0, 2, { inPoint: 3 })]
    const project = {
      media: [{ ...media[0]!, fps: own, timecode }],
      fps,
      tracks: [track('film', 'video', clips)],
    }
    expect(exportEDL(project)).toContain(` C         ${label} `)
  },
)

test.each(['fade', 'dip-black'])(
  'the last clip fades out elsewhere too (%s), or its user is told, as of a speed that changes',
  (type) => {
    const fade = { type, duration: 0.4 }
    const curve = {
      easing: 'linear' as const,
      points: [
        { t: 0, v: 1 },
        { t: 1, v: 3 },
      ],
    }
    const ramp = { mode: 'curve' as const, curve }
    const clips = [
      shot('A', 0, 2, { name: 'A', inPoint: 0, outPoint: 4, speed: ramp }),
      shot('B', 2, 2, { name: 'B', transitionOut: fade }),
    ]
    const project = { media, fps: 25, tracks: [track('film', 'video', clips)] }
    const events = readEdl(exportEDL(project), 25)
    expect(events.slice(1).map(({ reel, edit, from, to, source }) => [reel, edit, from, to, source])).toEqual(
      [
        ['FILM', 'C', 50, 90, 0],
        ['FILM', 'C', 90, 90, 40],
        ['BL', 'D 010', 90, 100, 0],
      ],
    )
    const [{ at }] = all(readXml(exportFCPXML(project)), 'transition') as [Element]
    expect([at.offset, at.duration].map((time) => seconds(time))).toEqual([3.6, 0.4])
    const uneven = 'Tempoverläufe fehlen in der Datei, dort laufen gleichmäßig: A.'
    const cut = 'Ausblenden fehlt in der Datei, dort endet mit einem Schnitt: B.'
    const gaps = ['edl', 'fcpxml', 'otio'].map((format) => documentGaps(format, project))
    expect(gaps).toEqual([[uneven], [uneven], [uneven, cut]])
  },
)

test('photographs go over into each other as long as in the film', () => {
  const transition = { type: 'crossfade', duration: 0.4 }
  const photo = (id: string, start: number, more: Partial<TimelineClip>) =>
    shot(id, start, 4, { type: 'image', ...more })
  const clips = [photo('A', 0, { transitionOut: transition }), photo('B', 4, { transitionIn: transition })]
  const events = readEdl(exportEDL({ media, fps: 25, tracks: [track('film', 'video', clips)] }), 25)
  expect(events.map(({ edit, from, to }) => [edit, from, to])).toEqual([
    ['C', 0, 90],
    ['C', 90, 90],
    ['D 020', 90, 200],
  ])
})

test('a photo that is shown longer than others usually are has a file that lasts as long', () => {
  const photo = { id: 'photo', name: 'Logo.png', type: 'image' as const, url: '/logo.png', duration: 3 }
  const clips = [shot('A', 0, 8, { type: 'image', mediaId: 'photo' })]
  const project = { media: [photo], fps: 25, tracks: [track('film', 'video', clips)] }
  const [asset] = all(readXml(exportFCPXML(project)), 'asset') as [Element]
  expect(seconds(asset.at.duration)).toBeGreaterThanOrEqual(8)
  const { available_range: range } = JSON.parse(
    /\{"OTIO_SCHEMA":"ExternalReference.+?\}\}\}/.exec(JSON.stringify(exportOTIO(project)))![0],
  )
  expect(range.duration.value).toBeGreaterThanOrEqual(200)
})

test.each<[string, { width?: number; height?: number; fps?: number }, string, number]>([
  ['an upright film', { width: 1080, height: 1920, fps: 25 }, '1/25s', 0],
  ['a film of 50 pictures a second', { width: 1920, height: 1080, fps: 50 }, '1/50s', 1],
  ['a film of the cinema', { width: 4096, height: 2160, fps: 23.976 }, '1001/24000s', 1],
  ['a film that nobody has measured', {}, '1/25s', 0],
])('%s keeps its size and pace in other programs', (_, own, frameDuration, conformed) => {
  const project = {
    media: [{ ...media[0]!, width: undefined, height: undefined, fps: undefined, ...own }],
    fps: 25,
    tracks: [track('film', 'video', [shot('A', 0, 8)])],
  }
  const root = readXml(exportFCPXML(project))
  const formats = new Map(all(root, 'format').map(({ at }) => [at.id, at]))
  const { width = 1920, height = 1080 } = own
  const expected = { width: `${width}`, height: `${height}`, frameDuration }
  for (const name of ['asset', 'asset-clip'])
    expect(formats.get(all(root, name)[0]!.at.format)).toMatchObject(expected)
  expect(formats.get(all(root, 'sequence')[0]!.at.format)).toMatchObject({ width: '1920', height: '1080' })
  expect(all(root, 'conform-rate').map(({ at }) => at.scaleEnabled)).toEqual(conformed ? ['0'] : [])
})

test('films with like names, and those of two cameras that count alike, have reels apart', () => {
  const names = [
    'PXL_20260715_1.mp4',
    'PXL_20260715_2.mp4',
    'BL.mp4',
    'A/C0001.mp4',
    'B/C0001.mp4',
    '映像.mp4',
  ]
  const films = names.map((name, i) => ({
    ...media[0]!,
    id: `${i}`,
    name: name.split('/').at(-1)!,
    url: `/${name}`,
  }))
  const clips = [...films, films[0]!].map(({ id }, i) => shot(`${i}`, i, 1, { mediaId: id }))
  const events = readEdl(exportEDL({ media: films, fps: 25, tracks: [track('film', 'video', clips)] }), 25)
  expect(events.map(({ reel }) => reel)).toEqual([
    ...['PXL20260', 'PXL20262', 'BL2', 'C0001', 'C00012', 'AX', 'PXL20260'],
  ])
})

test('a list has no sounds over each other and no silent ones, and says which ones it has no room for', () => {
  const sounds = ['Probe', 'Wort', 'Wind', 'Meer', 'Musik', 'Möwe'].map((name) =>
    track(name, 'audio', [
      shot(name, 0, 6, { type: 'audio', audio: { volume: name === 'Probe' ? 0 : 100 } }),
    ]),
  )
  const project = { media, fps: 25, tracks: sounds }
  expect(readEdl(exportEDL(project), 25).map(({ field }) => field)).toEqual(['A', 'A2', 'A3', 'A4'])
  expect(documentGaps('edl', project)).toEqual(['Eine EDL-Liste hat nur vier Tonspuren. Es fehlen: Möwe.'])
  expect(exportOTIO(project)).toMatchObject({
    tracks: { children: [{ children: [{ enabled: false }] }, {}, {}, {}, {}, {}] },
  })
})

test('no character of a title makes a document unreadable', () => {
  const text = 'Eins\vzwei\u0000 & <drei>'
  const title = {
    ...shot('t', 0, 2),
    type: 'text' as const,
    mediaId: null,
    title: text,
    text,
    props: { text },
  }
  const sound = shot(text, 0, 2, { type: 'audio', title: text })
  const project = { media, fps: 25, tracks: [track('t', 'text', [title]), track('a', 'audio', [sound])] }
  expect(all(readXml(exportFCPXML(project)), 'text-style')[0]!.text).toBe('Eins\nzwei & <drei>')
  expect(all(readXml(exportOMF(project)), 'Name').at(-1)!.text).toBe('Eins\nzwei & <drei>')
})
