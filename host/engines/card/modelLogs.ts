import { lineReader } from '@/host/ground/process'

export type LogSource = 'ollama' | 'comfy'

export interface LoadFound {
  model: 'qwen' | 'comfy'
  kind: 'split' | 'shared'
  problem: string
  /** Whether it only matters when somebody else is on the card. */
  needsBlockers: boolean
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: colours of a terminal begin with one
const COLOURS = /\u001b\[[\d;]*m/g
const LONGEST_LINE = 64 * 1024

/** Reads in the workers' logs what they load, from text that comes in any pieces. */
export function createLogReader(onLoad: (load: LoadFound) => void) {
  let requested: number | undefined

  const readOllama = (line: string) => {
    const wanted = /msg="loading model".*requested=(-?\d+)/.exec(line)?.[1]
    if (wanted !== undefined) requested = Number(wanted)
    const [, on, all] = /offloaded (\d+)\/(\d+) layers to GPU/.exec(line) ?? []
    if (!on) return
    const wasOnProcessor = requested === 0
    requested = undefined
    if (wasOnProcessor || Number(on) >= Number(all)) return
    const problem = `nur ${on} von ${all} Teilen liegen auf der Grafikkarte, der Rest rechnet langsamer auf dem Prozessor`
    onLoad({ model: 'qwen', kind: 'split', problem, needsBlockers: false })
  }
  const readComfy = (line: string) => {
    const name = /Requested to load (\S+)/.exec(line.replace(COLOURS, ''))?.[1]
    if (!name) return
    const problem = `${name} wird geladen, aber die Karte ist nicht frei`
    onLoad({ model: 'comfy', kind: 'shared', problem, needsBlockers: true })
  }
  const readers = { ollama: lineReader(readOllama, LONGEST_LINE), comfy: lineReader(readComfy, LONGEST_LINE) }
  return (source: LogSource, chunk: string) => readers[source](chunk)
}
