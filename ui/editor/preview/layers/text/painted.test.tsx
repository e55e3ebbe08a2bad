/*
 * Renders texts to static markup and looks in it for the styles and filters that make up their
 * look. Many cases draw the same props twice, through PaintedText in lines and through TextOnPath
 * along a path, so that both ways of drawing stay alike. Nothing is laid out or painted here:
 * expectations compare strings, or numbers read from them, and so depend on the order and writing
 * of the style properties.
 */
import type { CSSProperties } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { ClipProps } from '@/common/project'
import { PaintedText } from './paint'
import { TextOnPath } from './TextPath'
import { TextSample } from './textLayer'

const textPath = { pathData: 'M0,0 L400,0' }
/**
 * With units null the text is drawn as one string, without spans for letters; 48 is the size from
 * which widths in em become pixels.
 */
const inLines = (props: ClipProps) =>
  renderToStaticMarkup(
    <PaintedText props={props} text="Au 😀" units={null} fontSize={48} lineBox={null} flow="lines" />,
  )
const onPath = (props: ClipProps) =>
  renderToStaticMarkup(
    <TextOnPath props={props} path={textPath} text="Au 😀" units={null} showsPath={false} />,
  )
/**
 * The outline lies behind the inner line and is wider by it, 4 + 15 = 19 pixels, while the line's
 * own ring is 15 pixels. Half-transparent or hollow letters would show such a ring through
 * themselves, so there the line comes from a filter with a flood colour.
 */
const innerLine = { outlineWidth: 4, innerLineEnabled: true, innerLineWidth: 15, innerLineColor: '#654321' }

/**
 * The radius of 20 is expected as a blur with a deviation of 10.
 */
const glow = { glowEnabled: true, glowRadius: 20 }

// Each pattern has to match both markups. Where one names two things with .* between them, it also
// fixes their order in the markup.
test.each([
  ['gold', { textEffect: 'gradient-gold' }, /#e2a72e/],
  ['two colours', { fillGradientEnabled: true, fillGradientTop: '#112233' }, /#112233/],
  ['a glow', { textEffect: 'glow-pink' }, /#ff2d95/],
  ['an outline', { outlineWidth: 4, outlineColor: '#123456' }, /#123456/],
  [
    'a glow around an outline',
    { ...glow, outlineWidth: 30 },
    /stdDeviation="10".*text-shadow:30px 0px 0 rgb\(94,162,255\)/,
  ],
  [
    'a faint glow around an outline',
    { glowEnabled: true, glowColor: 'rgba(255, 0, 0, 0.5)', outlineWidth: 30 },
    /30px 0px 5px color-mix\(in srgb, rgb\(255, 0, 0\)/,
  ],
  [
    'depth behind an outline',
    { outlineWidth: 4, extrusionDepth: 2, materialColor: '#123456' },
    /0.7px 1px 0 color-mix\(in srgb, #123456 80%, black\), 1.4px 2px 0 color-mix\(in srgb, #123456 60%, black\)/,
  ],
  ['an inner line without spikes', innerLine, /text-shadow:15px 0px 0 #654321/],
  ['one of half-transparent letters', { ...innerLine, colorOpacity: 50 }, /flood-color="#654321"/],
  ['one of hollow letters', { ...innerLine, textEffect: 'outline-hollow' }, /flood-color="#654321"/],
  // A stroke would cross the letters of fonts that are made of overlapping pieces, as Inter is.
  ['a hollow outline', { textEffect: 'outline-hollow' }, /^(?!.*text-stroke).*flood-color="#ffffff"/],
])('%s is seen in lines and along a path', (_, props, look) => {
  expect(inLines(props)).toMatch(look)
  expect(onPath(props)).toMatch(look)
})

// Strokes of single glyphs would add up where they overlap: half over half covers three quarters.
// A filter floods the joined shape once, so the opacity stays 0.5 throughout.
test.each([
  ['over the letters', { paintOrder: 'fill stroke' }],
  ['of hollow letters', { color: 'transparent' }],
])('a half-transparent outline %s is as light where two letters meet', (_, look) => {
  // The colour and its opacity are joined into one value: 12, 34 and 56 in hex are 18, 52 and 86,
  // and 50 percent is 0.5.
  const half = { outlineWidth: 8, outlineColor: '#123456', outlineOpacity: 50, ...look }
  for (const markup of [inLines(half), onPath(half)]) {
    expect(markup).toContain('flood-color="rgba(18,52,86,0.5)"')
    expect(markup).not.toContain('text-stroke')
  }
})

// Golden glyphs are transparent before a gradient, which would make emojis vanish too. They get a
// span with an opaque fill of its own.
test('emojis keep their own colours in golden words', () => {
  const golden = { textEffect: 'gradient-gold' }
  for (const markup of [inLines(golden), onPath(golden)])
    expect(markup).toContain('<span style="color:#fff;-webkit-text-fill-color:currentColor">😀</span>')
  // Without a gradient there is no ground to see through, so the text isn't split around its
  // emoji.
  expect(inLines({})).toContain('Au 😀')
})

test('golden letters keep what reaches beyond their place, and another gradient can follow', () => {
  const ofGold = /style="([^"]*background-clip:text[^"]*)"/
  const [gold, own] = [{ textEffect: 'gradient-gold' }, { fillGradientEnabled: true }].map(
    (props) => ofGold.exec(inLines({ ...props, lineHeight: 1 }))![1]!,
  )
  // At a font size of 48 these are 0.1em above and below and 0.2em at the sides. The negative
  // margin takes back what the padding adds, so the background reaches further while the text
  // stays in its place.
  for (const style of [gold, own]) expect(style).toContain('padding:4.8px 9.6px;margin:-4.8px -9.6px')
  // What only one of them has is taken away, and the page would forget the clip with its older name.
  expect(gold).not.toContain('-webkit-background-clip')
})

// A shadow's offset turns with its letter, so it has to be turned back first. On the path that
// runs down, the letter is turned by 90 degrees: its own offset of 4, -10 then falls at 10, 4 on
// the screen, as on the level path.
test('the shadow of letters that stand on their side falls where the others’ does', () => {
  const along = (pathData: string) =>
    renderToStaticMarkup(
      <TextOnPath
        props={{ shadowEnabled: true, shadowX: 10, shadowY: 4 }}
        path={{ pathData }}
        text="A"
        units={null}
        showsPath={false}
      />,
    )
  expect(along('M0,0 L400,0')).toMatch(/text-shadow:10px 4px/)
  expect(along('M0,0 L0,400')).toMatch(/text-shadow:4px -10px/)
})

test.each([
  ['spread over', { forceAlignment: true }],
  ['that begins near the end of', { startOffset: 95 }],
])('a name %s a whole ring keeps all letters, each in a place of its own', (_, path) => {
  // Two half circles of radius 300 that end where they begin, so the path's start and end are the
  // same point.
  const ring = 'M-300,0 A300,300 0 1 1 300,0 A300,300 0 1 1 -300,0'
  const markup = renderToStaticMarkup(
    <TextOnPath props={{}} path={{ pathData: ring, ...path }} text="Café" units={null} showsPath={false} />,
  )
  // Fractions are cut off before comparing, so places that differ by less than a pixel can count
  // as one. Four different places for four letters mean that none was dropped or laid on another.
  expect(
    new Set(markup.match(/translate\(calc\(.*?\)\)/g)?.map((place) => place.replace(/\.\d+/g, ''))).size,
  ).toBe(4)
})

/** A text whose words have a look of their own. */
const wordy = (text: string, style: CSSProperties, transforms = {}) =>
  Array.from(text, (letter) => ({ text: letter, style, transforms }))

// Only the size of the units changes between the two runs, so the gap on the path and the room in
// the box can be compared directly.
test('a large word has as much more room on its path, and in the box of its line', () => {
  const [usual, large] = ['1em', '2em'].map((fontSize) => {
    const units = wordy('Au', { fontSize })
    const markup = renderToStaticMarkup(
      <TextOnPath props={{}} path={textPath} text="Au" units={units} showsPath={false} />,
    )
    // The path is level, so the first number in each translate is how far along it the letter
    // stands.
    const [first, second] = [...markup.matchAll(/translate\(calc\(([\d.]+)px/g)].map(([, x]) => Number(x))
    const box = { room: {}, color: '#123456', opacity: 1 }
    const inBox = renderToStaticMarkup(
      <PaintedText props={{}} text="Au" units={units} fontSize={48} lineBox={box} flow="lines" />,
    )
    return { apart: second! - first!, room: /border-width:([^;"]+)/.exec(inBox)?.[1] }
  })
  expect(large!.apart).toBeCloseTo(2 * usual!.apart, 1)
  // A line's extra room grows with what its largest piece has beyond 1em. At 2em that is 1, which
  // gives 0.75em above and 0.2em below; at 1em it is 0, and no border is written.
  expect([usual!.room, large!.room]).toEqual([undefined, '0.75em 0 0.2em'])
})

// The wider of the two widths wins: the animator's stroke of 1 gives its colour, the text's
// outline its 8 pixels.
test('an outline that an animator colours stays as wide as it is', () => {
  const units = wordy('Au', {}, { strokeColor: '#123456', strokeWidth: 1 })
  const markup = renderToStaticMarkup(
    <PaintedText
      props={{ outlineWidth: 8 }}
      text="Au"
      units={units}
      fontSize={48}
      lineBox={null}
      flow="lines"
    />,
  )
  expect(markup).toContain('text-shadow:8px 0px 0 #123456')
})

test('Hebrew runs along its path from the right', () => {
  const markup = renderToStaticMarkup(
    <TextOnPath props={{}} path={textPath} text="שלום." units={null} showsPath={false} />,
  )
  const places = [...markup.matchAll(/translate\(calc\(([\d.]+)px/g)].map(([, x]) => Number(x))
  // Four letters and the full stop. Without this count an empty list would pass the comparison
  // below, being equal to itself when sorted.
  expect(places).toHaveLength(5)
  // The markup keeps the order of reading, so places from the right have to fall from one letter
  // to the next.
  expect(places).toEqual(places.toSorted((a, b) => b - a))
})

// The shadow of an outlined text is a filter on a group around its layers. The box layer is put
// before that group, so its colour has to come first in the markup.
test('outlined letters throw their shadow on the boxes of their lines, which throw none', () => {
  const props = { outlineWidth: 4, shadowEnabled: true, shadowX: 10 }
  const lineBox = { room: { padding: 8 }, color: '#123456', opacity: 1 }
  const markup = renderToStaticMarkup(
    <PaintedText props={props} text="Au" units={null} fontSize={48} lineBox={lineBox} flow="lines" />,
  )
  expect(markup.indexOf('#123456')).toBeLessThan(markup.indexOf('drop-shadow(10px'))
})

test.each([
  ['that stands', null],
  [
    'whose letters come one by one',
    Array.from('Anna\n\nBerg', (text) => ({ text, style: {}, transforms: {} })),
  ],
])('an empty line between two with a background each has none in a title %s', (_, units) => {
  const lineBox = { room: { padding: '12px 24px' }, color: '#123456', opacity: 0.8 }
  const look = { props: {}, text: 'Anna\n\nBerg', fontSize: 48, lineBox, flow: 'lines' } as const
  const markup = renderToStaticMarkup(<PaintedText {...look} units={units} />)
  // The colour stands only in the styles of boxes, so each part after a split begins inside a
  // box's tag; what comes before the first box is dropped.
  const boxes = markup.split('background:#123456').slice(1)
  // With the rest of the tag and all inner tags gone, the first four characters show which line a
  // box belongs to. A box around the empty line would add an entry.
  expect(
    boxes.map((box) =>
      box
        .replace(/^">|<[^>]*>/g, '')
        .trimStart()
        .slice(0, 4),
    ),
  ).toEqual(['Anna', 'Berg'])
})

// Units with display none count as empty text, so neither the break nor the second word opens a
// line with a box. Two parts after the split mean one background.
test('lines whose words are still to come have no background yet', () => {
  const units = ['Anna', '\n', 'Berg'].map((text, i) => ({
    text,
    style: i ? { display: 'none' } : {},
    transforms: {},
  }))
  const lineBox = { room: { padding: '12px 24px' }, color: '#123456', opacity: 0.8 }
  const markup = renderToStaticMarkup(
    <PaintedText props={{}} text={'Anna\nBerg'} fontSize={48} lineBox={lineBox} flow="lines" units={units} />,
  )
  expect(markup.split('background:#123456')).toHaveLength(2)
})

test('letters that stand in a room are seen in it also with a background for each line', () => {
  const units = ['Anna', '\n', 'Berg'].map((text) => ({ text, style: {}, transforms: {} }))
  const lineBox = { room: { padding: '12px 24px' }, color: '#123456', opacity: 0.8 }
  const look = { props: { perCharacter3D: true }, text: 'Anna\nBerg', fontSize: 48, lineBox, units }
  const markup = renderToStaticMarkup(<PaintedText {...look} flow="lines" />)
  // The perspective reaches the letters only through elements that preserve 3D, so a span right
  // inside the layer has to do so. The one with the box's colour is exempt, as its glyphs are
  // hidden.
  expect(markup).toContain('perspective:600px')
  // Whatever doesn't hand the room on ends it.
  expect(markup).not.toMatch(/perspective:600px[^>]*><span style="(?![^"]*(preserve-3d|#123456))/)
})

test.each(['none', 'pill', 'highlight'])(
  'a text with a background has one box, also in the shape "%s"',
  (shape) => {
    const props = { bgBoxEnabled: true, bgBoxColor: '#123456', bgBoxPerLine: true, backgroundShape: shape }
    const markup = renderToStaticMarkup(<TextSample props={props} text="Au" />)
    // One match means that the shape and the box for each line don't both paint a background.
    expect(markup.match(/background:/g)).toHaveLength(1)
    expect(markup).toMatch(/#123456|rgba\(18, ?52, ?86/)
  },
)
