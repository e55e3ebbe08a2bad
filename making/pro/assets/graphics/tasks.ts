import type { Drawing, GrafikLine } from './line'

const ONCE =
  'Make each part once: when a call answers ok, that part is done — go on to the next part of the description.'

const groundOf = ({ width, height }: Pick<Drawing, 'width' | 'height'>) =>
  `A picture of its own, such as a chart, a map or a title card, starts with a full-frame rectangle as the background (x 0, y 0, w ${width}, h ${height}). What points at the film or stands beside it, such as an arrow, a mark or a label, has none: the film is seen around it.`

const wanted = ({ description, name }: GrafikLine) => description || name
const styleOf = ({ style }: GrafikLine) => (style ? [`Style (colours, fonts): ${style}.`] : [])

/** Asks for shapes and texts on the tracks of an empty film. */
export const grafikTask = (line: GrafikLine, { width, height }: Pick<Drawing, 'width' | 'height'>): string =>
  [
    `Draw this graphic on the empty ${width}x${height} px canvas: ${wanted(line)}`,
    ...styleOf(line),
    `Every shape and text starts at 0 and lasts ${line.seconds} s unless the description gives its own timing.`,
    groundOf({ width, height }),
    'Use `add_shapes` for shapes and `add_clip` with `text` on a text track for words and numbers.',
    `A shape's x, y, w, h is its box in px from the canvas TOP-LEFT corner; a text clip's posX, posY is its centre in px from the canvas CENTRE.`,
    'Only the movement that the description asks for (text is animated with `animate_text`); when it names none, a short calm animation in the first second. No footage, no generated video.',
    ONCE,
  ].join('\n')

export const grafikDocTask = (line: GrafikLine, { width, height, box, background }: Drawing): string =>
  [
    `Draw this graphic in the graphic project (${width}x${height} px, ${line.seconds} s): ${wanted(line)}`,
    ...styleOf(line),
    `Every layer starts at 0 and lasts ${line.seconds} s unless the description says otherwise.`,
    ...(box || background ? [] : [groundOf({ width, height })]),
    'Use add_shapes for shapes, add_text for words, add_camera for a camera move over layers already drawn. Every value in the description is a tool field: copy it as given.',
    "Later layers are in front. A shape's x, y, w, h is its box in px from the TOP-LEFT corner; a text's x, y is its centre from the top-left.",
    ONCE,
  ].join('\n')

export const grafikScriptTask = (line: GrafikLine, { width, height, script }: Drawing): string =>
  `Draw this graphic in the graphic project (${width}x${height} px, ${line.seconds} s). Send this script in one draw call, every line exactly as given:\n${script}`
