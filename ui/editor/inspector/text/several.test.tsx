import type { ComponentType } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import type { ClipProps } from '@/common/project'
import { meantWith } from '@/ui/editor/kit'
import { EditorContext } from '@/ui/editor/state'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { editorOfAll } from '../panel/forAll'
import { AnchorSection } from '../picture/AnchorSection'
import { AnimatorsSection } from './AnimatorsSection'
import { BLANK_ANIMATOR } from './animatorEdits'
import { FontSection } from './FontSection'
import { TextFrameSection } from './FrameSection'
import { ColorSection, GlowSection, ShadowSection } from './PaintSections'
import { TextPathSection } from './PathSection'
import { beginningOn, PATHS } from './paths'
import { ScrollSection, SteadyTimesSection } from './ScrollSection'

interface Field {
  ariaLabel?: string
  label?: string
  title?: string
  onChange?(value: unknown): void
  onClick?(): void
  onPick?(value: unknown): void
}

const { fields, noted } = vi.hoisted(() => {
  const fields = new Map<string, (value: unknown) => void>()
  const noted = ({ ariaLabel, label, title, onChange, onClick, onPick }: Field) => {
    fields.set(ariaLabel ?? label ?? title ?? 'Schriftart', (onChange ?? onClick ?? onPick)!)
    return null
  }
  return { fields, noted }
})
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  Toggle: noted,
  InlineNumberField: noted,
  ChoiceRow: noted,
  IconButton: noted,
  SmallIconButton: noted,
}))
vi.mock('@/ui/editor/kit', async (original) => ({
  ...(await original<typeof import('@/ui/editor/kit')>()),
  FontPicker: noted,
  ColorRow: noted,
}))
vi.mock('@/ui/shell/store', async (original) => (await import('../testing')).readOnce(original))
vi.mock('../picture/useSourceSize', () => ({ useCanvasSize: () => ({ width: 1920, height: 1080 }) }))

const box = (width: number) => ({ textBoxWidth: width, textBoxHeight: 200, textBox: { width, height: 200 } })
const pathData = PATHS.arc!.make(1920, 1080)
const onPath = (text: string, fontSize: number, spacing = 1) => {
  const props = { text, fontSize, textPath: { pathData, spacing } }
  return { ...props, textPath: { ...props.textPath, startOffset: beginningOn('arc', pathData, { props }) } }
}
const WAVE = { ...BLANK_ANIMATOR, presetId: 'wave' }
const own = { speed: 300, type: 'crawl' as const, direction: 'left' as const }

/** Two titles are chosen, the first one is shown, and one of its fields is used; answers what became of the two. */
function use(titles: readonly ClipProps[], Section: ComponentType, name: string, ...values: unknown[]) {
  const clips = titles.map((props, i) => clip('AB'[i]!, 4 * i, 4, { type: 'text', props }))
  const film = project([track('t', clips, { type: 'text' })])
  const history = createEditorHistory({ ...film, selectedClipIds: ['A', 'B'], selectedClipId: 'A' })
  const now = (id: string) => clipOf(history.getState(), id)
  const editor = { ...history, playhead: { getTime: () => 0 } } as never
  const all = { editor: editorOfAll(editor, 'A'), meant: () => meantWith(history.getState(), now('A')) }
  renderToStaticMarkup(
    <EditorContext value={all.editor}>
      <ClipContext value={createClipServices(editor, now('A'), () => {}, all)}>
        <Section />
      </ClipContext>
    </EditorContext>,
  )
  for (const value of values) fields.get(name)!(value)
  return [now('A').props, now('B').props]
}

test.each<[string, [ClipProps, ClipProps], [ComponentType, string, unknown?], ClipProps]>([
  [
    'gets a shadow that is seen',
    [{ shadowX: 9, shadowOpacity: 80 }, {}],
    [ShadowSection, 'Schatten', true],
    { shadowEnabled: true, shadowX: 4, shadowY: 4, shadowBlur: 8, shadowOpacity: 60, shadowDistance: null },
  ],
  [
    'keeps how far down its shadow falls',
    [
      { shadowEnabled: true, shadowX: 9 },
      { shadowEnabled: true, shadowDistance: 20, shadowAngle: 90 },
    ],
    [ShadowSection, 'Versatz X: Wert', 30],
    { shadowX: 30, shadowY: 20, shadowDistance: null },
  ],
  [
    'without a glow gets none with the colour of another',
    [{ glowEnabled: true }, {}],
    [GlowSection, 'Leuchtfarbe', '#ff0000'],
    {},
  ],
  [
    'keeps the colours of its gradient',
    [{}, { fillGradientTop: '#ff0000' }],
    [ColorSection, 'Verlauf', true],
    { fillGradientEnabled: true, fillGradientTop: '#ff0000' },
  ],
  [
    'shows a new effect in place of its gradient',
    [{}, { fillGradientEnabled: true }],
    [ColorSection, 'Effekt', 'gradient-gold'],
    { textEffect: 'gradient-gold', fillGradientEnabled: false },
  ],
  [
    'stays as light as it was for fonts that can be so',
    [{ fontWeight: 800 }, { fontWeight: 300 }],
    [FontSection, 'Schriftart', 'Playfair Display'],
    { fontFamily: 'Playfair Display' },
  ],
  [
    'gets its own frame again',
    [{ textFit: { w: 500, h: 200 } }, { textFit: { w: 900, h: 300 } }],
    [TextFrameSection, 'Fester Rahmen'],
    { textFit: { fixed: true, w: 900, h: 300 } },
  ],
  ['without a box stays free', [box(500), {}], [TextFrameSection, 'Boxbreite', 700], {}],
  [
    'keeps its pace through the picture',
    [{}, { rollCrawl: own }],
    [ScrollSection, 'Text', 'crawl'],
    { titleMode: null, rollCrawl: { ...own, startOffscreen: true } },
  ],
  [
    'keeps its own animators when one changes that it has, too',
    [{ textAnimators: [WAVE] }, { textAnimators: [BLANK_ANIMATOR, { ...WAVE, targetValue: 9 }] }],
    [AnimatorsSection, 'Stagger: Wert', 0.2],
    { textAnimators: [BLANK_ANIMATOR, { ...WAVE, targetValue: 9, stagger: 0.2 }] },
  ],
  [
    'keeps an animator that the other one lacks',
    [{ textAnimators: [WAVE] }, { textAnimators: [BLANK_ANIMATOR] }],
    [AnimatorsSection, 'Entfernen'],
    {},
  ],
  [
    'that is held nowhere stays where it is',
    [{ responsive: { anchorX: 'left', marginX: 5 } }, { posX: 300 }],
    [AnchorSection, 'Abstand zur Seite: Wert', 20],
    {},
  ],
  ['that stands stays where it is', [{ rollCrawl: own }, {}], [ScrollSection, 'Tempo: Wert', 500], {}],
  [
    'keeps how long it comes',
    [{}, { responsiveTime: { introDuration: 3 } }],
    [SteadyTimesSection, 'Intro und Outro behalten ihre Länge', true],
    { responsiveTime: { enabled: true, introDuration: 3, outroDuration: 1 } },
  ],
  [
    'stays in the middle of its line with larger letters',
    [{}, onPath('Sommer in Wien', 60)],
    [FontSection, 'Schriftgröße: Wert', 90],
    onPath('Sommer in Wien', 90),
  ],
  [
    'stays in the middle of its line with more room between the letters',
    [onPath('Wien', 60), onPath('Sommer in Wien', 60)],
    [TextPathSection, 'Zeichenabstand: Wert', 2],
    onPath('Sommer in Wien', 60, 2),
  ],
])('a title that is changed with another one %s', (_, titles, [Section, name, value], expected) => {
  expect(use(titles, Section, name, value)[1]).toEqual({ ...titles[1], ...expected })
})

test.each<[string, ClipProps, [ComponentType, string, ...unknown[]]]>([
  ['its box', box(700), [TextFrameSection, 'Absatz in einer Textbox', false, true]],
  ['its pace', { rollCrawl: own }, [ScrollSection, 'Text', 'title-roll', 'crawl']],
])('a title has %s again after something else was tried', (_, shown, [Section, ...how]) => {
  expect(use([shown, {}], Section, ...how)[0]).toMatchObject(shown)
  const other = { ...box(300), rollCrawl: { ...own, speed: 90 } }
  expect(use([other, shown], Section, ...how)[1]).toMatchObject(shown)
})
