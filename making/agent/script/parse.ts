/*
 * Turns a whole drawing script into a list of tool calls and a list of faults. The lines are first
 * sorted into those before any scene and those of each scene, and repeats copy scenes to later
 * times. Then each line is read, moved from the time of its scene to that of the film, and given a
 * name with the number of its scene in front. Calls keep the order of the lines, with those
 * outside of scenes first.
 */
import { isNumber } from '@/common/basics'
import { numberIn, readLines, type ScriptLine } from './lexer'
import { type Drawn, type DrawToolName, readDrawLine } from './lines'

interface Scene {
  start: number
  /** Open without one. */
  length?: number
  lines: ScriptLine[]
}

interface DrawCall {
  name: DrawToolName
  arguments: Record<string, unknown>
}

/**
 * Sums of times carry errors of floating point: 0.1 + 0.2 becomes 0.3 again.
 */
const exact = (value: number) => Number(value.toFixed(4))

/** Repeats of repeats grow quickly. */
const MOST_SCENES = 500

/** Lines before the first scene, and the scenes with their repeats. */
function readScenes(lines: readonly ScriptLine[], errors: string[]) {
  const top: ScriptLine[] = []
  const scenes: Scene[] = []
  let current = top
  for (const line of lines) {
    const [word = '', ...numbers] = line.tokens
    // For a scene these are its start and length, for a repeat the range it copies and the time
    // where the copies begin.
    const [first = 0, second, third] = numbers.map(numberIn)
    if (word.toLowerCase() === 'scene') {
      current = []
      scenes.push({ start: first, length: second, lines: current })
    } else if (word.toLowerCase() === 'repeat') {
      const to = second ?? 0
      // The end of the range is not part of it. "repeat 0 2 4" copies scenes at 0 and 1 to 4 and
      // 5, but not one at 2; without the 4 they would go to 2 and 3. Copies from earlier repeats
      // are found here too.
      const repeated = scenes.filter(({ start }) => start >= first && start < to)
      if (scenes.length + repeated.length > MOST_SCENES) {
        errors.push(`line ${line.number}: more than ${MOST_SCENES} scenes`)
        continue
      }
      // A copy shares its lines: what the scene still gets, the copy gets too.
      scenes.push(...repeated.map((scene) => ({ ...scene, start: (third ?? to) + scene.start - first })))
    } else current.push(line)
  }
  return { top, scenes }
}

function timed({ fields }: Drawn, scene: Scene | null) {
  const own = isNumber(fields.start) ? fields.start : 0
  const start = exact((scene?.start ?? 0) + own)
  if (scene?.length === undefined) return { ...fields, start }
  // What is left of the scene once this begins. In a scene at 10 with a length of 5, something
  // with at=2 starts at 12 and has 3 left: len=9 is cut to 3, and no len fills the 3. If it begins
  // behind the end of the scene, 0.001 remains, so a duration is never zero or negative.
  const left = scene.start + scene.length - start
  const wanted = isNumber(fields.duration) ? fields.duration : Number.POSITIVE_INFINITY
  return { ...fields, start, duration: exact(Math.max(0.001, Math.min(wanted, left))) }
}

/** A camera of a scene carries what the scene has drawn so far, and moves while the scene lasts. */
function sceneCamera({ fields }: Drawn, { start }: Scene, prefix: string, drawn: readonly string[]) {
  const { except, layers, animations, ...rest } = fields
  // Names in a line lack the prefix that the drawn ones already have, so it is added before the
  // two are compared.
  const named = (list: unknown) => (Array.isArray(list) ? list.map((name) => prefix + name) : null)
  const left = new Set(named(except))
  // Cameras don't go through timed, so it is here that their moves are shifted by the start of the
  // scene.
  const moves = Array.isArray(animations) ? animations : []
  return {
    ...rest,
    layers: (named(layers) ?? drawn).filter((name) => !left.has(name)),
    ...(moves.length > 0 && {
      animations: moves.map((move) => ({ ...move, start: exact(move.start + start) })),
    }),
  }
}

/** Turns a script of a graphic into the calls that draw it; faults never stop the rest. */
export function parseDrawScript(script: string, canvas = { width: 1920, height: 1080 }) {
  const errors: string[] = []
  const { top, scenes } = readScenes(readLines(script), errors)
  const draw = (lines: readonly ScriptLine[], scene: Scene | null, prefix: string): DrawCall[] => {
    // Grows line by line, so a camera sees only what stands above it in its own scene.
    const names: string[] = []
    return lines.flatMap((line) => {
      const drawn = readDrawLine(line, canvas, errors)
      if (!drawn) return []
      if (drawn.tool === 'add_camera')
        return {
          name: drawn.tool,
          arguments: scene ? sceneCamera(drawn, scene, prefix, names) : drawn.fields,
        }
      const fields = { ...timed(drawn, scene), name: prefix + drawn.fields.name }
      // The background stays out of the list, so a camera doesn't carry it along unless its layers
      // name it.
      if (line.tokens[0]!.toLowerCase() !== 'bg') names.push(fields.name)
      return { name: drawn.tool, arguments: drawn.tool === 'add_shapes' ? { shapes: [fields] } : fields }
    })
  }
  const calls = [
    ...draw(top, null, ''),
    ...scenes.flatMap((scene, k) => draw(scene.lines, scene, `S${k + 1} `)),
  ]
  // Copies share their lines, so a faulty one is read again for each copy and would be reported as
  // often.
  return { calls, errors: [...new Set(errors)] }
}
