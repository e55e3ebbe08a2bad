/*
 * Runs graphs one after another and records how they ended. add queues a job and calls next, which
 * takes the oldest one, has work draw its file, and calls itself again until nothing waits. The
 * queue, the running job and the history are shared by the returned methods. A job takes one entry
 * from troubles as it starts, which can make it fail, stall, vanish or come out wrong.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '@/common/basics'
import type { Graph } from './check'
import { draw, FORMATS, type Movement } from './draw'
import { pictureOrderOf, wantedOf } from './meaning'

/** What goes wrong with the next job, or how long it takes. */
export type Trouble = 'out of memory' | 'lost' | 'hangs' | 'dies' | Movement | { takesMs: number }

interface Job {
  id: string
  graph: Graph
}

const OUT_OF_MEMORY = {
  exception_type: 'torch.OutOfMemoryError',
  exception_message: 'Allocation on device 0 would exceed allowed memory. (out of memory)\n',
}

/** One job at a time, in the order in which they came. */
export function createJobs(folder: string, troubles: Trouble[], die: () => void) {
  const waiting: Job[] = []
  const history: Record<string, object> = {}
  // Set while a job is at work; next returns at once as long as it is, which keeps jobs from
  // overlapping.
  let running: (Job & { stop: AbortController }) | undefined
  let made = 0

  async function work({ id, graph }: Job, signal: AbortSignal) {
    // Taken from the caller's own array, so entries added there later still reach the jobs to
    // come.
    const trouble = troubles.shift()
    // The first node whose class has a format decides what is made. The graph must have one:
    // otherwise this throws, and next records an error.
    const [outputId, { class_type, inputs }] = Object.entries(graph).find(
      ([, node]) => FORMATS[node.class_type],
    )!
    if (trouble === 'dies') {
      await sleep(500, undefined, { signal })
      return die()
    }
    // Leaves no history entry, so the job is afterwards in neither the queue nor the history.
    if (trouble === 'lost') return
    // The longest delay that a Node timer takes, nearly 25 days; a larger one would fire almost at
    // once.
    if (trouble === 'hangs') await sleep(2 ** 31 - 1, undefined, { signal })
    if (typeof trouble === 'object') await sleep(trouble.takesMs, undefined, { signal })
    const messages: [string, object][] = [['execution_start', { prompt_id: id }]]
    if (trouble === 'out of memory') {
      messages.push(['execution_error', { node_type: 'KSampler', node_id: outputId, ...OUT_OF_MEMORY }])
      history[id] = { status: { status_str: 'error', completed: false, messages }, outputs: {} }
      return
    }
    const { extension, list } = FORMATS[class_type]!
    // The counter runs across all jobs and prefixes. With the prefix clips/a the first file is
    // clips/a_00001_.webm, which is split below into the subfolder clips and the name
    // a_00001_.webm.
    const name = `${inputs.filename_prefix}_${String(++made).padStart(5, '0')}_.${extension}`
    const target = join(folder, 'output', name)
    mkdirSync(dirname(target), { recursive: true })
    const movement = trouble === 'stands' || trouble === 'jumps' ? trouble : undefined
    const wanted = {
      ...wantedOf(graph, outputId),
      ...pictureOrderOf(graph),
      inputs: join(folder, 'input'),
      target,
      movement,
    }
    await draw(class_type, wanted, signal)
    const slash = name.lastIndexOf('/')
    const file = {
      filename: name.slice(slash + 1),
      subfolder: name.slice(0, Math.max(0, slash)),
      type: 'output',
    }
    history[id] = {
      status: { status_str: 'success', completed: true, messages: [...messages, ['execution_success', {}]] },
      outputs: { [outputId]: { [list]: [file] } },
    }
  }

  async function next() {
    if (running) return
    const job = waiting.shift()
    if (!job) return
    const stop = new AbortController()
    running = { ...job, stop }
    try {
      await work(job, stop.signal)
    } catch (error) {
      // An interrupt arrives here as an error from sleep or draw, so the signal is asked which of
      // the two it was.
      const kind = stop.signal.aborted ? 'execution_interrupted' : 'execution_error'
      const messages = [[kind, { node_type: 'Save', exception_message: messageOf(error) }]]
      history[job.id] = { status: { status_str: 'error', completed: false, messages }, outputs: {} }
    }
    // Cleared before next is called, which would otherwise return without taking a job.
    running = undefined
    void next()
  }

  return {
    history,
    add(graph: Graph): string {
      const job = { id: randomUUID(), graph }
      waiting.push(job)
      // next runs up to its first await before it returns, so on an idle queue the job is already
      // running when its id is handed out.
      void next()
      return job.id
    },
    queue: () => ({
      queue_running: running ? [[0, running.id, running.graph, {}, []]] : [],
      queue_pending: waiting.map(({ id, graph }, index) => [index + 1, id, graph, {}, []]),
    }),
    // Only waiting jobs are taken out; an id that is running, finished or unknown is passed over.
    remove(ids: string[]) {
      for (const id of ids) {
        const index = waiting.findIndex((job) => job.id === id)
        if (index >= 0) waiting.splice(index, 1)
      }
    },
    interrupt: () => running?.stop.abort(),
  }
}
