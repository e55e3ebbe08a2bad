import { isNumber, isRecord, listIn } from '@/common/basics'
import { makeGraphicId } from '@/common/graphics'
import { secondsToTicks, ticksToSeconds } from '@/common/time'
import { faultOfStart } from '../moves/course'
import { normalizeShapeColor } from '../shapes/color'
import { lineBreaks } from '../tools/core/text'
import { isText } from '../tools/input'
import { addExtras, beginLayer, numberOf, type Request, textOf } from './layerParts'
import type { GraphicEditRunner } from './runner'

const ALIGNMENTS = ['left', 'center', 'right']

interface Step {
  at: number
  text: string
}

/** The words that a request shows one after the other. */
export function wordSteps(given: unknown): Step[] {
  const list = listIn(given)
  return list
    .filter(isRecord)
    .map(({ at, time, text, value }) => ({ at: at ?? time, text: text ?? value }))
    .filter((step): step is Step => isNumber(step.at) && isText(step.text))
    .map(({ at, text }) => ({ at: Math.max(0, at), text: lineBreaks(text) }))
    .sort((a, b) => a.at - b.at)
}

/** Those that are seen; the others are told. */
export function stepsWithin(steps: readonly Step[], length: number, warnings: string[]): Step[] {
  const late = steps.flatMap(({ at }) => faultOfStart(at, length) ?? [])
  if (late[0]) warnings.push(`text_over_time: ${late[0]}`)
  return steps.filter(({ at }) => faultOfStart(at, length) === null)
}

function colorOf(given = '#ffffff'): string {
  const color = normalizeShapeColor(given)
  if (!color) throw new Error(`color "${given}" is no colour such as #ff8800`)
  return color
}

function textSource(request: Request, content: string) {
  const size = numberOf(request, 'fontSize', 'size') ?? 72
  const spacing = numberOf(request, 'letterSpacing') ?? 0
  const align = textOf(request, 'textAlign', 'align')
  return {
    content,
    font: textOf(request, 'fontFamily', 'font') ?? 'Inter',
    size,
    color: colorOf(textOf(request, 'color')),
    weight: Number(request.fontWeight ?? request.weight) || 400,
    italic: request.fontStyle === 'italic' || request.italic === true,
    tracking: Math.round((spacing / size) * 1000),
    align: align && ALIGNMENTS.includes(align) ? align : 'center',
  }
}

/** Writes words on a layer of their own; x and y are their middle. */
export function addTextLayer(runner: GraphicEditRunner, request: Request): string {
  const content = lineBreaks(textOf(request, 'text', 'content') ?? '')
  if (!content) throw new Error('text: the words are missing ("text")')
  const layerId = makeGraphicId('layer')
  const { width, height } = runner.comp
  const x = numberOf(request, 'x') ?? width / 2
  const y = numberOf(request, 'y') ?? height / 2
  const name = textOf(request, 'name') ?? content.slice(0, 40)
  runner.run('layer.new.text', { layerId, text: textSource(request, content), name })
  const t = beginLayer(runner, layerId, request)
  runner.set(layerId, 'transform/position', [x, y], t)
  addExtras(runner, layerId, request, 'text')

  const length = ticksToSeconds(runner.layer(layerId).outPoint - t)
  const given = stepsWithin(wordSteps(request.text_over_time ?? request.typing), length, runner.warnings)
  // Words that come later aren't there before.
  const steps = given[0] && given[0].at > 0 ? [{ at: 0, text: '' }, ...given] : given
  const tickOf = ({ at }: Step) => runner.snap(t + secondsToTicks(at))
  if (steps.length > 0)
    runner.attempt('text.text_over_time', () => {
      runner.run('prop.toggleAnimated', { layerId, path: 'text/content', t: tickOf(steps[0]!) })
      for (const step of steps) runner.set(layerId, 'text/content', step.text, tickOf(step))
    })
  return layerId
}
