/*
 * Feeds short draw scripts to parseDrawScript and compares the tool calls and the error list that
 * come back. Rows of a table pair a script with its expected calls and demand an empty error list;
 * a separate test covers scripts with faults. The two helpers only shorten the expected values:
 * one wraps a shape's fields into a call, the other holds the values a move usually has. The rows
 * share no state, so each can be read, changed or removed alone.
 */
import { expect, test } from 'vitest'
import { parseDrawScript } from './parse'

/**
 * One call holds exactly one shape here, so two rect lines in a script must come out as two calls,
 * not as one call with a longer list.
 */
const shape = (fields: object) => ({ name: 'add_shapes', arguments: { shapes: [fields] } })
/**
 * Rows spread this first and then override, so they name only what differs. A move written without
 * an easing is expected as ease-in-out, while the suffix :out gives ease-out.
 */
const move = { from: 0, start: 0, duration: 1, easing: 'ease-in-out' }

test.each<[string, object[]]>([
  ['bg #1a1a2e', [shape({ name: 'Background', x: 0, y: 0, w: 1920, h: 1080, fill: '#1a1a2e', start: 0 })]],
  [
    'rect Box 40 60 80 20 fill=#ff0000 x:0>50@0+1:out',
    [
      shape({
        name: 'Box',
        shapeType: 'rectangle',
        x: 40,
        y: 60,
        w: 80,
        h: 20,
        fill: '#ff0000',
        start: 0,
        animations: [{ ...move, property: 'x', to: 50, easing: 'ease-out' }],
      }),
    ],
  ],
  [
    'text Title "Hello World" 96 54 font=Inter/700/48 color=#ffffff op:0>100@1+0.5',
    [
      {
        name: 'add_text',
        arguments: {
          name: 'Title',
          text: 'Hello World',
          x: 96,
          y: 54,
          fontFamily: 'Inter',
          fontWeight: 700,
          fontSize: 48,
          color: '#ffffff',
          animations: [{ ...move, property: 'opacity', to: 100, start: 1, duration: 0.5 }],
        },
      },
    ],
  ],
  [
    'text T x 96 54 type=H|He|Hey/0.1',
    [
      {
        arguments: {
          text_over_time: [
            { at: 0, text: 'H' },
            { at: 0.1, text: 'He' },
            { at: 0.2, text: 'Hey' },
          ],
        },
      },
    ],
  ],
  [
    'text T x 96 54 type="Go on"@0|Now@2',
    [
      {
        arguments: {
          text_over_time: [
            { at: 0, text: 'Go on' },
            { at: 2, text: 'Now' },
          ],
        },
      },
    ],
  ],
  [
    'text T "Er sagte \\"Ja\\" auf Platz # 1" 10 20 op=50 # und ging',
    [{ arguments: { text: 'Er sagte "Ja" auf Platz # 1', x: 10, y: 20, opacity: 50 } }],
  ],
  ['scene 2 3\nrect A 0 0 10 10 at=0.5 len=5', [shape({ name: 'S1 A', start: 2.5, duration: 2.5 })]],
  [
    'scene 0 2\nrect A 0 0 10 10\nrepeat 0 2',
    [shape({ name: 'S1 A', start: 0 }), shape({ name: 'S2 A', start: 2 })],
  ],
  [
    'def hot fill=#ff3300 stroke=#000000/4\nrect B 0 0 50 50 +hot',
    [shape({ fill: '#ff3300', stroke: { color: '#000000', width: 4 } })],
  ],
  [
    'path P d=M0,0L9,9 fill=#abc\ncamera scale:100>150@0+1',
    [
      shape({ name: 'P', pathData: 'M0,0L9,9', fill: '#abc' }),
      { name: 'add_camera', arguments: { animations: [{ ...move, property: 'scale', from: 100, to: 150 }] } },
    ],
  ],
  [
    'text T „Sag „Hallo Welt“ laut“ 9,5 10\ntext U \'Hallo "du" da\' 9 10 x:0>5@0,5+1\nbg grad=linear/90/red@0,blue@1',
    [
      { arguments: { text: 'Sag „Hallo Welt“ laut', x: 9.5, y: 10 } },
      { arguments: { text: 'Hallo "du" da', animations: [{ ...move, property: 'x', to: 5, start: 0.5 }] } },
      shape({ name: 'Background', gradient: { type: 'linear', angle: 90 } }),
    ],
  ],
  [
    'rect 10, 20, 30px, 40 at=0,5s\ntext "Hallo" 96 54 op=50%\ntext Zahl 7 96 54\nellipse x=5 w=50%',
    [
      shape({ name: 'Rechteck', x: 10, y: 20, w: 30, h: 40, start: 0.5 }),
      { arguments: { name: 'Hallo', text: 'Hallo', x: 96, y: 54, opacity: '50%' } },
      { arguments: { name: 'Zahl', text: '7', x: 96, y: 54 } },
      shape({ shapeType: 'ellipse', x: 5, w: '50%' }),
    ],
  ],
  ['rect C 0 0 10 10 fill=#abc # note\n#\n', [shape({ name: 'C', fill: '#abc' })]],
  [
    'scene 1 4\nrect A 0 0 9 9\nrect B 0 0 9 9\ncamera 96 54 except=B scale:100>120@1+2',
    [
      {},
      {},
      {
        name: 'add_camera',
        arguments: {
          x: 96,
          y: 54,
          layers: ['S1 A'],
          animations: [{ property: 'scale', from: 100, to: 120, start: 2 }],
        },
      },
    ],
  ],
  [
    'ellipse E 0 0 9 9 grad=radial/20,30,40/red@0,blue@1 shadow=#000/50 mb=on top',
    [
      shape({
        gradient: {
          type: 'radial',
          cx: 20,
          cy: 30,
          r: 40,
          stops: [
            { color: 'red', offset: 0 },
            { color: 'blue', offset: 1 },
          ],
        },
        shadow: { opacity: 50, blur: 10 },
        motionBlur: true,
        onTop: true,
      }),
    ],
  ],
])('%s', (script, calls) => {
  const parsed = parseDrawScript(script)
  // Fields that a row leaves out are not compared, so {} stands for a call that merely has to
  // exist. Arrays still have to agree in length, which makes a surplus call or a single error fail
  // the row.
  expect(parsed).toMatchObject({ calls, errors: [] })
})

test('faults are told with their lines, and everything else is drawn', () => {
  // The unknown word yields no call, but the rect is drawn despite its stray "wild", hence one
  // call out of two lines.
  const { calls, errors } = parseDrawScript('star S 0 0 9 9\nrect A 0 0 9 9 wild')
  expect(calls).toHaveLength(1)
  expect(errors).toEqual([
    'line 1: unknown "star" (bg, rect, ellipse, path, line, text, image, camera, scene, repeat)',
    'line 2: "wild" is not key=value or a move',
  ])
})
