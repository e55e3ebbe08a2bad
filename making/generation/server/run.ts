/*
 * Runs one workflow on the ComfyUI server from template to finished file. The template is filled,
 * then submitted, polled and downloaded inside the GPU lane, and the result is an object URL for
 * the page. Submitting and downloading are each repeated once if the server went away and came
 * back, and a job that the server lost is queued a second time.
 */
import type { WorkflowGraph } from '../graphs/graph'
import { withGpuLane } from '../lane'
import { hasRemoteConfig } from './bases'
import { type FillValues, fillWorkflow, findOutputNode, stripOutputMarker } from './fill'
import { ComfyFault, type ComfyOutputFile, type PollOptions, pollHistory } from './poll'
import { freeMemory } from './probe'
import { comfyPost, comfyRequest, REQUEST_TIMEOUTS_MS, reached } from './request'
import { type AttentionMode, ensureAttentionMode, retryAfterServerBack } from './waitForServer'

async function submitPrompt(graph: ReturnType<typeof stripOutputMarker>): Promise<string> {
  const answer = reached(
    await comfyPost<{ prompt_id?: string; node_errors?: object } | null>(
      '/prompt',
      { prompt: graph, client_id: 'zerquill-works' },
      REQUEST_TIMEOUTS_MS.submit,
    ),
  )
  const { status, body } = answer
  if (status !== 200) {
    // An empty node_errors object says nothing, so the whole body is shown instead.
    const errors = body?.node_errors
    const details = errors && Object.keys(errors).length > 0 ? errors : body
    const text = typeof details === 'string' ? details : JSON.stringify(details)
    throw new Error(`ComfyUI hat den Graph abgelehnt (${status}): ${text}`)
  }
  // Polling needs the id, so a 200 without one is an error too.
  if (!body?.prompt_id) throw new Error('ComfyUI: keine prompt_id in der Antwort.')
  return body.prompt_id
}

async function downloadOutput(file: ComfyOutputFile, mime: string): Promise<string> {
  const query = new URLSearchParams({
    filename: file.filename,
    subfolder: file.subfolder ?? '',
    type: file.type || 'output',
  })
  // With a remote configuration the download may take as long as it needs.
  const limit = hasRemoteConfig() ? undefined : REQUEST_TIMEOUTS_MS.download
  const answer = reached(
    await comfyRequest<Uint8Array<ArrayBuffer>>(`/view?${query}`, { responseType: 'arraybuffer' }, limit),
  )
  if (answer.status !== 200) throw new Error(`ComfyUI /view: HTTP ${answer.status}`)
  // The server's own type wins over the one that the caller expects.
  const type = answer.headers['content-type'] || mime
  // The page holds the bytes until this URL is revoked or the document goes away; whoever receives
  // it owns it.
  return URL.createObjectURL(new Blob([new Uint8Array(answer.body)], { type }))
}

export interface RunOptions extends Partial<PollOptions> {
  mime?: string
  /** Leaves the models on the card for the next job. */
  keepLoaded?: boolean
  attention?: AttentionMode
}

/** Runs a graph and answers the page's address of the file it made. */
export async function runWorkflow(
  template: WorkflowGraph,
  values: FillValues,
  options: RunOptions = {},
): Promise<{ url: string }> {
  const { maxPollSeconds = 900, softPollSeconds, mime = 'application/octet-stream' } = options
  const { onProgress, keepLoaded, onEvent, signal, attention } = options
  // Looked up in the template, since the marker is stripped from the graph that is sent. Done
  // before entering the lane, so an unmarked template fails without waiting.
  const outputNode = findOutputNode(template)
  if (!outputNode) throw new Error('comfyWorkflows: kein Ausgabe-Node markiert (_zqOutput).')
  const graph = stripOutputMarker(fillWorkflow(template, values))

  // Used for the first submission and for the repeat, so the attention mode is ensured before
  // both.
  const submit = async () => {
    await ensureAttentionMode(attention)
    return retryAfterServerBack(() => submitPrompt(graph), onEvent)
  }
  const work = async () => {
    // Stands outside the try: when nothing could be submitted, no memory is freed.
    let id = await submit()
    try {
      onProgress?.(5)
      let file: ComfyOutputFile
      try {
        file = await pollHistory(id, outputNode, { maxPollSeconds, softPollSeconds, onProgress, signal })
      } catch (error) {
        // Only a lost job is queued again, and only once; a second loss reaches the caller like
        // other errors.
        if (!(error instanceof ComfyFault) || error.faultCode !== 'job-lost') throw error
        onEvent?.({
          stage: 'queue',
          summary: 'ComfyUI hat den Auftrag verloren — er wird noch einmal eingereiht…',
        })
        id = await submit()
        onProgress?.(5)
        file = await pollHistory(id, outputNode, { maxPollSeconds, onProgress, signal })
      }
      onProgress?.(98)
      const url = await retryAfterServerBack(() => downloadOutput(file, mime), onEvent)
      onProgress?.(100)
      return { url }
    } finally {
      // Runs after success, failure and cancel alike. It is awaited, so the work in the lane ends
      // only once the request to free memory has settled.
      if (!keepLoaded) await freeMemory()
    }
  }
  return withGpuLane('ComfyUI', work, { signal, onEvent })
}
