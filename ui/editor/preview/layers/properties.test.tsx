import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { captionFontSize } from '@/common/captions'
import { editorReducer, propertyActions } from '@/common/editing'
import { clip as anyClip, clipOf, project, track } from '@/common/editing/testing'
import {
  CLIP_KINDS,
  type ClipProps,
  type ClipType,
  clipIs,
  clipTypesWhere,
  type EditorState,
  KIND_PROPERTIES,
  type MediaItem,
  type PropertyRow,
  settingOfClip,
  type TimelineClip,
} from '@/common/project'
import { planSounds, visibleClipsAt } from '@/common/timeline'
import { callTool } from '@/making/agent/testing'
import { blendModeOf } from '@/ui/render/blend-modes'
import { newScopeState, type PreviewScope, PreviewScopeContext } from '../panel/previewScope'
import { spaceView } from '../space/layers'
import { bgBlurOf } from './BackgroundBlurCanvas'
import { ClipLayer } from './ClipLayer'
import { CaptionLayer } from './captions'
import { LAYER_KINDS } from './kinds'
import type { Scene } from './scene'

// Nothing changes while a page is written down.
vi.mock('react', async (original) => ({
  ...(await original<typeof import('react')>()),
  useSyncExternalStore: (_: unknown, read: () => unknown) => read(),
}))

const open = vi.hoisted(() => ({ state: null as unknown }))
vi.mock('@/ui/editor/state', async (original) => ({
  ...(await original<typeof import('@/ui/editor/state')>()),
  useEditorSelector: (choose: (state: unknown) => unknown) => choose(open.state),
}))

vi.stubGlobal('devicePixelRatio', 1)

const frame = { width: 1920, height: 1080 }
const address = 'local-media://film.mp4'
const medium: MediaItem = { id: 'm', type: 'video', name: 'Film', duration: 9, url: address, ...frame }
const scope: PreviewScope = {
  ...newScopeState(),
  layerKinds: LAYER_KINDS,
  exportMode: true,
  addressOf: () => address,
  onMediaError() {},
  resync() {},
}

const UNLIT = { props: { acceptsLights: false, castsShadows: false, receivesShadows: false } }

/** What each kind needs to be seen or heard at all. */
const SHOWN: Partial<Record<ClipType, Partial<TimelineClip>>> = {
  text: { title: 'eins zwei', props: { text: 'eins zwei', glowRadius: 9 } },
  shape: {
    props: {
      shape: { shapeType: 'rectangle', width: 800, height: 600 },
      fill: { type: 'solid', color: '#fff' },
      stroke: { color: '#fff', width: 2 },
      trimPaths: { start: 10, end: 90 },
    },
  },
  sticker: { props: { emoji: '⭐' } },
  video: UNLIT,
  image: UNLIT,
  solid: UNLIT,
  precomp: { compositionId: 'inner' },
  '3dModel': { modelData: { meshes: [] }, props: { acceptsLights: true } },
}

function stateOf(type: ClipType, more: Partial<TimelineClip> = {}): EditorState {
  const known = SHOWN[type]
  const clip = anyClip('A', 0, 4, { type, ...known, ...more, props: { ...known?.props, ...more.props } })
  const state = project([track('t', [clip], { type: CLIP_KINDS[type].track })], { media: [medium] })
  const inner = { ...state.compositions[0]!, id: 'inner', tracks: [track('i', [anyClip('B', 0, 4)])] }
  return { ...state, compositions: [...state.compositions, inner] }
}

/** All that is seen and heard of the clip at a moment, written down. */
function shown(state: EditorState, size = frame): string {
  open.state = state
  const timeline = { ...state, mediaById: new Map([['m', medium]]) }
  const clips = visibleClipsAt(timeline, 1)
  const scene = { ...state, ...size, time: 1, duration: 4, clips, exportMode: true, sound: null }
  const layers = clips.map((clip) =>
    renderToStaticMarkup(
      <PreviewScopeContext value={scope}>
        <ClipLayer clip={clip} scene={scene as unknown as Scene} />
        {clip.captionData && <CaptionLayer captions={[clip]} frame={size} />}
      </PreviewScopeContext>,
    ),
  )
  // Light falls on pictures and models alike, but only models need no picture for it.
  const room = clips
    .filter((clip) => clipIs(clip, 'inSpace'))
    .flatMap((clip) => {
      const model = { ...clip, modelData: { meshes: [] } }
      const { layers } = spaceView([model], scene as unknown as Scene, scope.elements, size, new Map())
      return layers.map((layer) => (clip.type === '3dModel' ? layer : layer.material))
    })
  const sounds = planSounds(timeline).map((sound) =>
    [0.1, 1, 3.9].flatMap((time) => [sound.volumeAt(time), sound.levelAt(time), sound.panAt(time)]),
  )
  const around = clips.map((clip) => [blendModeOf(clip.blendMode), bgBlurOf(clip)])
  return JSON.stringify([layers, around, room, sounds])
}

/** Another value than the clip has. */
function changed(row: PropertyRow, now: unknown): unknown {
  if (row.kind === 'number') {
    const [low, high] = row.range
    const value = (row.initial + (high > row.initial ? high : low)) / 2
    // A fade ends within its clip, which lasts four seconds.
    return row.unit === 's' ? Math.min(value, 4) : value
  }
  if (row.kind === 'switch') return !now
  if (row.kind === 'choice') return Object.keys(row.choices).findLast((value) => value !== row.initial)
  return row.kind === 'color' ? '#123456' : 'Roboto'
}

/** What people write on a clip is not in its film. */
const NOTES = ['title', 'notes', 'locked']

const settable = clipTypesWhere(() => true).flatMap((type) =>
  Object.entries<PropertyRow>(KIND_PROPERTIES[type])
    .filter(([name, { kind }]) => kind !== 'record' && !NOTES.includes(name))
    .map(([name, row]) => [type, name, row] as const),
)

test.each(settable)('%s: %s changes what is seen or heard', async (type, name, row) => {
  const state = stateOf(type)
  const clip = clipOf(state, 'A')
  const value = changed(row, settingOfClip(clip, name))
  const after = propertyActions(state, clip, name, value, 1).reduce(editorReducer, state)
  expect(shown(after)).not.toBe(shown(state))
  expect(settingOfClip(clipOf(after, 'A'), name)).toBe(value)

  const told = await callTool('update_clip_prop', { clipId: 'A', property: name, value }, state)
  // A title's ground is the box that the inspector shows.
  const isGround = type === 'text' && name === 'backgroundColor'
  expect(told.result).toMatchObject({ ok: true, property: isGround ? 'bgBoxColor' : name })
  expect(shown(told.after)).not.toBe(shown(state))
})

const numbers = settable.filter(([, , row]) => row.kind === 'number' && !row.at)

test.each(numbers)('%s: %s can move', (type, name, row) => {
  const state = stateOf(type)
  const value = Number(changed(row, null))
  const after = propertyActions(state, clipOf(state, 'A'), name, value, 1).reduce(editorReducer, state)
  const keyframes = [0, 4].map((time) => ({
    time,
    value: time ? value : Number(settingOfClip(clipOf(state, 'A'), name)),
  }))
  const payload = { clipId: 'A', property: name, keyframes }
  expect(shown(editorReducer(after, { type: 'SET_KEYFRAMES', payload }))).not.toBe(shown(after))
})

const RECTANGLE = { shapeType: 'rectangle', width: 80, height: 60 }
const RED = { type: 'solid', color: '#f00' }

test.each<[string, ClipType, string, unknown, ClipProps]>([
  ['a gradient', 'shape', 'color', '#123456', { fill: { type: 'linear-gradient' } }],
  ['no filling', 'shape', 'color', '#123456', { fill: { type: 'none' } }],
  ['a line', 'shape', 'color', '#123456', { shape: { shapeType: 'line', endPoint: { x: 90, y: 0 } } }],
  ['several fillings', 'shape', 'color', '#123456', { fills: [RED, { ...RED, opacity: 20 }] }],
  ['an outline without width', 'shape', 'strokeColor', '#123456', { stroke: { width: 0 } }],
  ['several outlines', 'shape', 'stroke.width', 9, { strokes: [{ color: '#fff', width: 3 }] }],
  ['several trims', 'shape', 'trimPaths.end', 40, { trimPathsArray: [{ start: 0, end: 80 }] }],
  ['a picture', 'sticker', 'emoji', '🔥', { stickerSrc: 'local-media://sticker.png' }],
  ['a moving picture', 'sticker', 'fontSize', 300, { isGiphy: true, url: address, width: 200, height: 100 }],
])('a clip with %s shows a value that is set', async (_, type, property, value, props) => {
  const state = stateOf(type, { props: { ...(type === 'shape' && { shape: RECTANGLE }), ...props } })
  const { after } = await callTool('update_clip_prop', { clipId: 'A', property, value }, state)
  // The size of letters alone changes no picture.
  const seen = (film: EditorState) => shown(film).replaceAll(/font-size:[^;"]*/g, '')
  expect(seen(after)).not.toBe(seen(state))
})

test('credits pass also where the times of their title are fixed', () => {
  const responsiveTime = { enabled: true, introDuration: 0.1, outroDuration: 0.1 }
  const [free, fixed] = [{}, { responsiveTime }].map((props) =>
    shown(stateOf('text', { props: { titleMode: 'roll', ...props } })),
  )
  expect(fixed).toBe(free)
})

test.each<ClipProps>([{ titleMode: 'crawl' }, { rollCrawl: { type: 'crawl' } }])(
  'a line that was too long for the frame passes through it in one piece: %o',
  (props) => {
    const [free, broken] = [{}, { textWidth: 1728, wrapToWidth: true }].map((lines) =>
      shown(stateOf('text', { props: { ...props, ...lines } })),
    )
    expect(broken).toBe(free)
  },
)

test('a title held at a side of the picture stays there along a path', () => {
  const responsive = { anchorX: 'left', anchorY: 'bottom', marginX: 25, marginY: 12 } as const
  const held = shown(stateOf('text', { props: { responsive, textPath: { pathData: 'M 0 0 L 400 0' } } }))
  expect(held).toMatch(/[^-]position:absolute;[^"]*left:25%;top:88%/)
})

test('the last piece of a title with fixed times, pulled longer, goes at its new end', () => {
  const responsiveTime = { enabled: true, introDuration: 1, outroDuration: 1 }
  const sourceTextKeyframes = ['da', 'weg'].map((value, i) => ({ time: 1.5 * i - 5, value }))
  const [pulled, whole] = [6, 9].map((length) => {
    const props = { responsiveTime, titleRun: { headStart: 5, length } }
    return shown(stateOf('text', { sourceTextKeyframes, props }))
  })
  expect(pulled).toBe(whole)
})

test('a box that grows with the words of its title begins with the first of them', () => {
  const props = { bgBoxEnabled: true, bgBoxFollowsWords: true, bgBoxColor: '#123456' }
  const boxes = [3, 0].map((first) => shown(stateOf('text', { props: { ...props, wordTimes: [first, 3] } })))
  expect(boxes.map((markup) => markup.includes('rgba(18,52,86'))).toEqual([false, true])
})

/** Of all sorts that a property may have. */
const VALUES = [7, 150, true, '#123456', 'left', { enabled: true, strength: 80 }, [1, 2]]

function works(type: ClipType, name: string): boolean {
  const before = shown(stateOf(type))
  return VALUES.some((value) => {
    try {
      return shown(stateOf(type, { props: { [name]: value } as ClipProps })) !== before
    } catch {
      // Whoever needs another sort of value makes something of it.
      return true
    }
  })
}

test.each(clipTypesWhere(({ picture }) => picture !== null))('%s: nothing else changes it', (type) => {
  const read = new Set<string>()
  const state = stateOf(type)
  const props = new Proxy(clipOf(state, 'A').props!, {
    get: (own, name) => {
      if (typeof name === 'string') read.add(name)
      return Reflect.get(own, name)
    },
  })
  const tracks = state.tracks.map((row) => ({ ...row, clips: row.clips.map((clip) => ({ ...clip, props })) }))
  shown({ ...state, tracks })
  expect(read.size).toBeGreaterThan(20)
  const rows: Record<string, PropertyRow> = KIND_PROPERTIES[type]
  const known = new Set(Object.entries(rows).flatMap(([name, { at }]) => [name, at?.replace('props.', '')]))
  const unknown = [...read].filter((name) => !known.has(name))
  expect(unknown.filter((name) => works(type, name))).toEqual([])
})

test.each([
  ['bottom', 86, 50, 80],
  ['top', 14, 20, 50],
] as const)(
  'a text at the %s of the picture stays inside of it with all its lines',
  (anchorY, height, least, most) => {
    const topOf = (text: string) => {
      const responsive = { anchorY, marginY: 14 }
      const props = { text, fontSize: 150, textFit: { autoWrap: true }, responsive }
      return Number(/top:([\d.]+)%/.exec(shown(stateOf('text', { props })))![1])
    }
    expect(topOf('Bienen')).toBeCloseTo(height)
    const long = topOf('Wir haben heute unglaublich viel über Bienen und Blumen gelernt')
    expect(long).toBeGreaterThan(least)
    expect(long).toBeLessThan(most)
  },
)

test.each([
  ['keeps its size where its words have room', 'Vor fünfzig Jahren standen sie vor der Kirche.', 1],
  ['gets smaller before a word breaks', 'Neunzehnhundertdreiundachtzig kam das Haus.', 0.875],
  ['breaks behind a hyphen', 'Das Kirchenchor-Sommerfest-Vorbereitungstreffen.', 1],
  ['breaks between letters that need no blanks', '五十年前他们站在一座小教堂前面雨下得很大牧师忘了戒指', 1],
  ['stays legible', 'w'.repeat(90), 0.5],
  [
    'of large letters is seen from its first line on',
    'Grüße 😀 µg über den langen, langen Text der Zeile',
    65 / 72,
    72,
  ],
])('in an upright film, a caption %s', (_, text, part, chosen = 24) => {
  const upright = { width: 1080, height: 1920 }
  const captionData = { text, style: { size: chosen } }
  const size = /font-size:([\d.]+)px/.exec(shown(stateOf('text', { captionData }), upright))![1]
  expect(Number(size) / captionFontSize(chosen, upright)).toBeCloseTo(part)
})
