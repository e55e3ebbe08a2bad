import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { IsForMany, meantWith } from '@/ui/editor/kit'
import { EditorContext } from '@/ui/editor/state'
import { SHAPE_PRESETS, shapePresetProps } from '@/ui/render/shapes'
import { AnimationTimingSection } from '../animation/TextAnimationSection'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { editorOfAll } from '../panel/forAll'
import { EmitterSection } from './EmitterSection'
import { GeometrySection } from './GeometrySection'
import { OperatorsSection } from './OperatorsSection'
import { FillSection, StrokeSection } from './PaintSections'

interface Control {
  label?: string
  ariaLabel?: string
  onChange: (value: unknown) => void
}

const controls = vi.hoisted(() => new Map<string, (value: unknown) => void>())
const kit = vi.hoisted(() => {
  const control = ({ label, ariaLabel, onChange }: Control) => {
    controls.set(ariaLabel ?? label!, onChange)
    return null
  }
  return { Toggle: control, Slider: control, ChoiceRow: control, InlineNumberField: control }
})
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  ...kit,
}))
vi.mock('@/ui/editor/kit', async (original) => ({
  ...(await original<typeof import('@/ui/editor/kit')>()),
  ColorRow: ({ label, onChange }: Control) => kit.Toggle({ label: `${label} wählen`, onChange }),
  CheckRow: kit.Toggle,
  SearchableSection: ({ children }: { children: React.ReactNode }) => children,
}))
vi.mock('@/ui/shell/store', async (original) => (await import('../testing')).readOnce(original))
vi.mock('@/ui/editor/state', async (original) => (await import('../testing')).standingAt(1, original))

const presetOf = (id: string) => shapePresetProps(SHAPE_PRESETS.find((preset) => preset.id === id)!)
const RED = {
  shape: { shapeType: 'rectangle', width: 100, height: 100 },
  fill: { type: 'solid', color: '#ff0000' },
}
const OUTLINED = { ...RED, stroke: { color: '#ff0000', width: 9 } }
/** The same with more in its outline. */
const lined = (more: object) => ({ ...RED, stroke: { ...OUTLINED.stroke, ...more } })
const TRIMMED = { ...OUTLINED, trimPathsArray: [{ start: 10, end: 60, offset: 0 }] }
const SENDING = { ...RED, particleEmitter: { rate: 50 } }

/** Both are chosen, the first is shown, and one of its controls used; answers what became of them, and the screen. */
function use(
  Section: () => React.ReactNode,
  label: string,
  value: unknown,
  [shown, other]: readonly Partial<TimelineClip>[],
  more = {},
) {
  const clips = [shown, other].map((one, i) => clip(`${i}`, 0, 4, { type: 'shape', ...one }))
  const tracks = clips.map((one) => track(`t${one.id}`, [one]))
  const history = createEditorHistory({
    ...project(tracks, more),
    selectedClipIds: ['0', '1'],
    selectedClipId: '0',
  })
  const now = (id: string) => clipOf(history.getState(), id)
  const own = { ...history, playhead: { getTime: () => 1 } } as never
  const editor = editorOfAll(own, '0')
  const meant = () => meantWith(history.getState(), now('0'))
  controls.clear()
  const screen = renderToStaticMarkup(
    <EditorContext value={editor}>
      <ClipContext value={createClipServices(own, now('0'), () => {}, { editor, meant })}>
        <IsForMany value>
          <Section />
        </IsForMany>
      </ClipContext>
    </EditorContext>,
  )
  for (const one of [value].flat()) controls.get(label)!(one)
  return [now('0'), now('1'), screen] as const
}

test.each([
  ['no outline by the width of another’s', StrokeSection, 'Breite', 20, OUTLINED, RED, {}],
  ['no outline by the colour of another’s', StrokeSection, 'Farbe wählen', '#0000ff', OUTLINED, RED, {}],
  ['no particles by the speed of another’s', EmitterSection, 'Speed', 200, SENDING, RED, {}],
  ['its own outline when another gets one', StrokeSection, 'Kontur zeichnen', true, RED, OUTLINED, {}],
  ['its own particles when another gets some', EmitterSection, 'Partikel aussenden', true, RED, SENDING, {}],
  ['its colour when another’s gradient turns', FillSection, 'Angle', 90, presetOf('polygon-hex'), RED, {}],
  [
    'gaps that are as wide as its outline',
    StrokeSection,
    'Gestrichelt',
    true,
    { ...OUTLINED, stroke: { width: 2 } },
    { ...RED, stroke: { width: 10 } },
    { stroke: { width: 10, dashArray: [40, 30] } },
  ],
  [
    'a gradient of its own colour',
    FillSection,
    'Füllung',
    'radial-gradient',
    presetOf('polygon-hex'),
    RED,
    { fill: { type: 'radial-gradient', gradient: { stops: [{ color: '#ff0000' }, {}] } } },
  ],
  [
    'a new colour in place of a gradient',
    FillSection,
    'Farbe wählen',
    '#00ff00',
    RED,
    presetOf('polygon-hex'),
    { fill: { type: 'solid', color: '#00ff00' } },
  ],
  [
    'a new width, also a circle',
    GeometrySection,
    'Breite',
    300,
    RED,
    presetOf('circle-solid'),
    { shape: { width: 300, radiusX: undefined } },
  ],
])('a shape that is chosen with another has %s', (_, Section, label, value, shown, other, change) => {
  const [, after] = use(Section, label, value, [{ props: shown }, { props: other }])
  expect(after.props).toMatchObject({ ...other, ...change })
  for (const name of ['stroke', 'particleEmitter'])
    expect(after.props?.[name]).toEqual({ ...other, ...change }[name as never])
})

const OTHER = {
  ...lined({ width: 2, dashArray: [1, 2], taper: { endWidth: 2 }, gradient: { type: 'radial', stops: [] } }),
  particleEmitter: { rate: 10 },
}
const COLOURS = { type: 'linear', stops: [{ offset: 0, color: '#00ff00' }] }

test.each([
  ['an outline', StrokeSection, 'Kontur zeichnen', OUTLINED],
  ['its gaps', StrokeSection, 'Gestrichelt', lined({ dashArray: [7, 20] })],
  ['its other width at the end', StrokeSection, 'Breite ändert sich', lined({ taper: { endWidth: 3 } })],
  ['its gradient', StrokeSection, 'Farbe aus', lined({ gradient: COLOURS }), ['solid', 'linear']],
  ['trims', OperatorsSection, 'Trim Paths: Enable', TRIMMED],
  ['particles', EmitterSection, 'Partikel aussenden', SENDING],
])(
  '%s come back as they were once they were switched off',
  (_, Section, label, shown, how: unknown = [false, true]) => {
    const [after] = use(Section, label, how, [{ props: shown }, { props: RED }])
    expect(after.props).toMatchObject(shown)
    if (Section === OperatorsSection) return
    const [, other] = use(Section, label, how, [{ props: OTHER }, { props: shown }])
    expect(other.props).toMatchObject(shown)
  },
)

test('a longer way in fits into each of the chosen clips, and none gets one by it', () => {
  const way = (durationMs: number) => ({ presetId: 'fade-in', durationMs })
  const long = { animation: { in: way(500) } }
  const lengthen = (other: Partial<TimelineClip>) =>
    use(AnimationTimingSection, 'Ein: Dauer', 2, [long, other])[1].animation
  expect(lengthen({ duration: 1, animation: { in: way(300), out: way(300) } })).toEqual({
    in: way(700),
    out: way(300),
  })
  expect(lengthen({})).toBeUndefined()
})

test('a loop that begins later does so in each of the chosen clips, and ends there where it did', () => {
  const looping = (duration: number, endMs?: number) => ({
    duration,
    animation: { loop: { presetId: 'pulse', endMs } },
  })
  const begun = (other: Partial<TimelineClip>) =>
    use(AnimationTimingSection, 'Schleife: Beginn', 3, [looping(8), other])[1].animation?.loop
  expect(begun(looping(8, 5000))).toMatchObject({ startMs: 3000, endMs: 5000 })
  expect(begun(looping(2))).toMatchObject({ startMs: 1900 })
  const later = { duration: 9, animation: { loop: { presetId: 'pulse', startMs: 500, endMs: 5000 } } }
  const [, whole] = use(AnimationTimingSection, 'Schleife: Ende', 8, [looping(8), later])
  expect(whole.animation?.loop).toEqual({ presetId: 'pulse', startMs: 500 })
})

test.each(['Start', 'End', 'Offset'])('the “%s” of a first trim is keyed by itself', (label) => {
  const trim = { start: 0, end: 100, offset: 0 }
  const trimmed = { props: { ...OUTLINED, trimPaths: trim, trimPathsArray: [trim] } }
  const [shown, , screen] = use(OperatorsSection, label, 40, [trimmed, trimmed], { autoKeyframe: true })
  expect(screen).toContain('Gilt nur für diesen Clip.')
  const name = label.toLowerCase()
  expect(shown.keyframes?.[`trimPaths.${name}`]).toMatchObject([{ value: 40 }])
  const next = { ...trim, [name]: 40 }
  expect(shown.props).toMatchObject({ trimPaths: next, trimPathsArray: [next] })
})

test('what can’t move gets no keyframes by itself', () => {
  const star = { props: presetOf('star-5') }
  const [shown] = use(GeometrySection, 'Radius', 90, [star, star], { autoKeyframe: true })
  expect([shown.keyframes, shown.props?.shape]).toMatchObject([{}, { outerRadius: 90 }])
})
