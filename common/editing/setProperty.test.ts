/*
 * Checks which edits come out when one property of a clip is given a value, and what the clip
 * holds once they are applied. Most cases put a single clip on a single track, ask propertyActions
 * for the edits and fold them through editorReducer or hand them to a history; the cases about
 * keying look at the actions themselves. propertyActions decides by the clip it is handed, so
 * where several values are set in turn, the clip is read afresh from the newest state before each
 * call.
 */
import { expect, test } from 'vitest'
import { createEditorHistory, editorReducer, propertyActions } from '.'
import { clip as anyClip, clipOf, payloadOf, project, track } from './testing'

const plain = anyClip('c', 0, 5, { type: 'text' })
/** One that people see. */
const shadow = { shadowX: 4, shadowY: 4, shadowBlur: 8, shadowOpacity: 60, shadowDistance: null }
/**
 * Its easing differs from the 'ease-in-out' of a new keyframe, so a kept keyframe can be told from
 * a fresh one.
 */
const keyed = { ...plain, keyframes: { opacity: [{ time: 2, value: 100, easing: 'hold' as const }] } }

// At 2.01 the keyframe at 2 is near enough to count as the one meant: it keeps its time and
// 'hold', and only 100 becomes 50. At 3 none is near, so a new one is made although autoKeyframe
// is off, because the property already has keyframes.
test.each([
  ['sets no keyframe of its own accord', plain, false, 2, undefined],
  ['is keyed when that is asked for', plain, true, 2, { time: 2, value: 50, easing: 'ease-in-out' }],
  ['changes the keyframe that stands there', keyed, false, 2.01, { time: 2, value: 50, easing: 'hold' }],
  ['is keyed where others are', keyed, false, 3, { time: 3, value: 50, easing: 'ease-in-out' }],
])('a new value %s', (_, clip, autoKeyframe, time, keyframe) => {
  const actions = propertyActions({ ...project([]), autoKeyframe }, clip, 'opacity', 50, time)
  // Without an ADD_KEYFRAME among the actions, payloadOf gets undefined and passes it on, which is
  // what the first row expects.
  expect(payloadOf(actions.find(({ type }) => type === 'ADD_KEYFRAME'))?.keyframe).toEqual(keyframe)
})

test('a name that follows somebody goes along all of its way when its place is typed', () => {
  // Values rise by 10 each second from `by`: way(0) is 0, 10, 20. Typing 30 at second 1, where 10
  // stood, moves every point by 20, which gives 20, 30, 40 or way(20).
  const way = (by: number) => [0, 1, 2].map((time) => ({ id: `tk-${time}`, time, value: 10 * time + by }))
  const name = { ...plain, keyframes: { posX: way(0) } }
  const history = createEditorHistory(project([track('t', [name])]))
  history.apply(propertyActions(history.getState(), name, 'posX', 30, 1))
  expect(clipOf(history.getState(), 'c').keyframes?.posX).toEqual(way(20))
})

test('what is taken away of a clip is not keyed', () => {
  // propertyActions keys no undefined value, even with autoKeyframe on, so the change of the props
  // stands alone.
  const actions = propertyActions({ ...project([]), autoKeyframe: true }, plain, 'responsivePin', undefined)
  expect(actions.map(({ type }) => type)).toEqual(['UPDATE_CLIP_PROPS'])
})

// A value of false or 0 brings nothing along. Switching a shadow on or colouring it fills in the
// whole first shadow, while its blur alone just switches it on. The glow of 75 gets 6 layers
// because the clip had neither a radius nor layers before.
test.each([
  ['an inner line', 'innerLineEnabled', false, { innerLineEnabled: false }],
  ['a box for each line', 'bgBoxPerLine', false, { bgBoxPerLine: false }],
  ['a turn in space', 'rotationX', 0, { rotationX: 0 }],
  ['an outline', 'outlineColor', '#ff0000', { outlineColor: '#ff0000', outlineWidth: 4 }],
  ['a shadow', 'shadowEnabled', true, { ...shadow, shadowEnabled: true }],
  ['a red one', 'shadowColor', '#ff0000', { ...shadow, shadowEnabled: true, shadowColor: '#ff0000' }],
  ['a soft one', 'shadowBlur', 20, { shadowEnabled: true, shadowBlur: 20 }],
  ['a glow in layers', 'glowLayers', 5, { glowEnabled: true, glowRadius: 20, glowLayers: 5 }],
  ['a wide glow', 'glowRadius', 75, { glowEnabled: true, glowRadius: 75, glowLayers: 6 }],
])('%s is shown with what it needs only when there is some', (_, name, value, props) => {
  const state = project([track('t', [plain])])
  const after = propertyActions(state, plain, name, value).reduce(editorReducer, state)
  // All props are compared, so a value that came along uninvited fails the case too.
  expect(clipOf(after, 'c').props).toEqual({ ...plain.props, ...props })
})

test('pulling a glow open is one step, also where more comes with it', () => {
  const history = createEditorHistory(project([track('t', [plain])]))
  // The first pull, to 5, finds no glow and sends several props; the second, to 44, finds one and
  // sends a single value. Both name glowRadius as their property, and the history has to take them
  // as one step despite their different form.
  for (const reach of [5, 44])
    for (const action of propertyActions(
      history.getState(),
      clipOf(history.getState(), 'c'),
      'glowRadius',
      reach,
    ))
      history.dispatch(action)
  // A single undo must take back both pulls and all that came with the first.
  history.undo()
  expect(clipOf(history.getState(), 'c').props).toEqual(plain.props)
})

test.each([
  [
    'a glow that has its reach becomes no stronger when that changes a little',
    { glowEnabled: true, glowRadius: 20 },
    { glowRadius: 22 },
  ],
  [
    'a title that fits itself gets as large as it shall be, whatever its largest size was',
    { textFit: { autoSize: true, maxFontSize: 60 } },
    { fontSize: 120, textFit: { autoSize: true, maxFontSize: null } },
  ],
])('%s', (_, props, changed) => {
  // In the first row the glow already has a radius of 20, so no glowLayers may be added when it
  // goes to 22.
  const title = anyClip('c', 0, 5, { type: 'text', props })
  const state = project([track('t', [title])])
  // Only the first entry of `changed` is set; any further one is what has to follow from it, so
  // the order of the keys counts. Setting fontSize to 120 must by itself clear the maxFontSize of
  // 60.
  const [[name, value] = ['']] = Object.entries(changed)
  const after = propertyActions(state, title, name, value).reduce(editorReducer, state)
  expect(clipOf(after, 'c').props).toEqual({ ...props, ...changed })
})

test('a title whose shape is taken away keeps no box of its colour, and a new shape has it again', () => {
  const state = project([track('t', [plain])])
  // Reads the clip from the state it is given, since what a shape does to the colour depends on
  // the backgroundColor and lastShapeColor of that moment.
  const set = (before: typeof state, name: string, value: string) =>
    propertyActions(before, clipOf(before, 'c'), name, value).reduce(editorReducer, before)
  const shaped = set(set(state, 'backgroundShape', 'pill'), 'backgroundColor', '#0055cc')
  expect(clipOf(set(shaped, 'backgroundShape', 'rounded'), 'c').props?.backgroundColor).toBe('#0055cc')
  // The colour moves to lastShapeColor here and 'transparent' takes its place; the next shape
  // moves it back.
  const bare = set(shaped, 'backgroundShape', 'none')
  expect(clipOf(bare, 'c').props?.backgroundColor).toBe('transparent')
  expect(clipOf(set(bare, 'backgroundShape', 'pill'), 'c').props?.backgroundColor).toBe('#0055cc')
  // A colour chosen without a shape wins over the one put by: backgroundColor is no longer
  // 'transparent', so the next shape leaves it alone and only clears lastShapeColor.
  const coloured = set(bare, 'backgroundColor', '#00aa00')
  expect(clipOf(set(coloured, 'backgroundShape', 'pill'), 'c').props?.backgroundColor).toBe('#00aa00')
})

// At a width of 3, dashes of 12 and 9 are 4 and 3 times the width; at 10 that makes 40 and 30. The
// pair 12 and 20 has to come through unchanged.
test.each([
  ['keep their gaps', [12, 9], [40, 30]],
  ['stay as they are where somebody has set them', [12, 20], [12, 20]],
])('dashes of an outline that gets wider %s', (_, dashArray, wider) => {
  const star = anyClip('c', 0, 5, { type: 'shape', props: { stroke: { width: 3, dashArray } } })
  const state = project([track('t', [star])])
  const after = propertyActions(state, star, 'stroke.width', 10).reduce(editorReducer, state)
  expect(clipOf(after, 'c').props).toEqual({ stroke: { width: 10, dashArray: wider } })
})

test('a line gets its colour, which has nothing to fill', () => {
  // For a line, 'color' is passed on as 'strokeColor', so the fill must still be 'none' afterwards
  // and the width must stay 3.
  const props = {
    shape: { shapeType: 'line' },
    fill: { type: 'none' },
    stroke: { color: '#ffffff', width: 3 },
  }
  const line = anyClip('c', 0, 5, { type: 'shape', props })
  const state = project([track('t', [line])])
  const after = propertyActions(state, line, 'color', '#ff0000').reduce(editorReducer, state)
  expect(clipOf(after, 'c').props).toEqual({ ...props, stroke: { color: '#ff0000', width: 3 } })
})

test('a sticker that becomes another emoji is called like it', () => {
  const smile = { emoji: '😀', stickerName: '😀' }
  const nameOf = (title: string) => {
    const sticker = anyClip('c', 0, 5, { type: 'sticker', title, props: smile })
    const state = project([track('t', [sticker])])
    return clipOf(propertyActions(state, sticker, 'emoji', '❤️').reduce(editorReducer, state), 'c').title
  }
  // The title changes only where it was the old emoji or sticker name; 'Lob' is a title of its own
  // and stays.
  expect(['😀', 'Lob'].map(nameOf)).toEqual(['❤️', 'Lob'])
})

test('a shape whose trim or fill was taken away gets a new one by a single value', () => {
  const props = { trimPaths: null, trimPathsArray: [], fills: [], strokes: [{ color: '#00ff00', width: 4 }] }
  const ring = anyClip('c', 0, 5, { type: 'shape', props })
  const state = project([track('t', [ring])])
  // Each step starts from the state that the one before left, so the fill is added to a clip that
  // already has its new trim.
  const after = ['trimPaths.end', 'fill.opacity'].reduce(
    (before, name) => propertyActions(before, clipOf(before, 'c'), name, 50).reduce(editorReducer, before),
    state,
  )
  // The empty lists must not outlive the new single values; toEqual treats a key that is undefined
  // like one that is absent. The strokes were not touched and stay.
  expect(clipOf(after, 'c').props).toEqual({
    trimPaths: { end: 50 },
    fill: { opacity: 50 },
    strokes: props.strokes,
  })
})

test('captions from a file, which knows no words, light up what is said once that has a colour, until it has none', () => {
  const caption = anyClip('c', 0, 3, { type: 'text', captionData: { text: 'Noch eine Frage?' } })
  // The default project is built anew for each call without a state, so one lit() does not see
  // another's result.
  const lit = (state = project([track('t', [caption])]), colour = '#ff0000') =>
    propertyActions(state, clipOf(state, 'c'), 'highlightColor', colour).reduce(editorReducer, state)
  const said = (state: ReturnType<typeof lit>) =>
    clipOf(state, 'c').captionData?.words?.map((word) => word.text)
  expect(said(lit())).toEqual(['Noch', 'eine', 'Frage?'])
  // Taking the colour away sends only isLit: false, so the style still knows the red it had.
  const { style } = clipOf(lit(lit(), 'transparent'), 'c').captionData!
  expect(style).toEqual({ highlightColor: '#ff0000', isLit: false })
})
