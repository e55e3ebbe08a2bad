/*
 * Gathers the calls that upscaling makes to the desktop bridge, the project's media and the
 * generation code in one object, which callers can replace by their own. Checks and clean-up turn
 * failures into false, null or nothing, so that the work can go on another way. Steps whose result
 * is needed throw instead. Streaming waits for its turn in the GPU lane and listens for progress
 * only while its job runs.
 */
import { withStop } from '@/common/async'
import { jsonOrNull } from '@/common/basics'
import type { UpscaleJob } from '@/common/media'
import { orThrow } from '@/common/results'
import { desktop, type Section } from '@/host/bridge'
import { persistFileToProject, persistSection } from '@/making/world/media'

const indexFile = (projectPath: string) => `${projectPath}/assets/media/video/upscaled-index.json`

export function buildUpscaleDeps() {
  const { assetAPI, ffmpegEncodeAPI, ffmpeg, fs, system, qwen } = desktop()
  return {
    // Swallows its failure, because it runs in `finally` and `catch` blocks, where a new error
    // would hide the first.
    deleteTemp: (path: string) => fs.deleteTemp(path).catch(() => {}),
    extractVideoClip: ffmpegEncodeAPI.extractVideoClip,
    async upscaleVideo(
      piece: { base64: string; mimeType: string },
      options: { width: number; height: number; signal?: AbortSignal },
    ) {
      const { explainLocalModel, refreshLocalAvailability, upscaleVideo } = await import(
        '@/making/generation'
      )
      await refreshLocalAvailability()
      const { code, message } = explainLocalModel('upscale-x2')
      // Only a missing model stops here; with any other code the call goes ahead.
      if (code === 'model-missing') throw new Error(message!)
      return upscaleVideo(piece, options)
    },
    releaseGpu: (): Promise<unknown> => qwen.releaseGpu(),
    async probe(path: string) {
      const facts = await ffmpeg.getMetadata(path)
      return facts.success ? facts : null
    },
    // A check that fails counts as not available, which sends a clip down the road in pieces.
    upscaleAvailable: () => ffmpegEncodeAPI.upscaleAvailable().catch(() => false),
    async upscaleStream(
      job: UpscaleJob,
      { signal, onProgress }: { signal?: AbortSignal; onProgress?: (fraction: number) => void },
    ) {
      const { withGpuLane } = await import('@/making/generation')
      return withGpuLane(
        'Hochskalierung',
        async () => {
          const stopListening = ffmpegEncodeAPI.onUpscaleProgress(({ frames, total }) => {
            // Without a total there is no fraction to report. The cap holds when more frames
            // arrive than announced: 310 of 300 gives 1.
            if (total && !signal?.aborted) onProgress?.(Math.min(1, frames / total))
          })
          // The listener goes when the job ends, whether it succeeds or fails, so the next job's
          // progress does not reach this caller.
          const work = () => ffmpegEncodeAPI.upscaleStream(job).finally(stopListening)
          return orThrow(await withStop(signal, () => ffmpegEncodeAPI.cancelUpscale(), work), 'kein Ergebnis')
        },
        { signal },
      )
    },
    /** Takes a finished file into the project. */
    persist: (projectPath: string, path: string) => persistFileToProject(projectPath, path, 'ai-upscaled'),
    /** Puts a result that the page has into a temporary file. */
    async saveTemp(address: string, name: string) {
      const response = await fetch(address)
      if (!response.ok) throw new Error(`Teil nicht lesbar (${response.status})`)
      const folder = (await system.getPath('temp')).replaceAll('\\', '/')
      // The time in the name keeps pieces of a repeated run apart from those of an earlier one
      // with the same clip and index.
      const path = `${folder}/zq-upchunk-${name}-${Date.now()}.mp4`
      orThrow(await fs.writeFile(path, await response.arrayBuffer()), 'Teil nicht gespeichert')
      return path
    },
    /** What tells two files of one name apart. */
    async identify(path: string) {
      const found = await assetAPI.look(path)
      // Null also serves as the sign that a file is gone: `findEarlier` skips entries whose file
      // gives no mark.
      return found.success ? found.mark : null
    },
    async readIndex(projectPath: string): Promise<unknown> {
      // A project without an index has no earlier results, which is no error.
      if (!(await fs.exists(indexFile(projectPath))).exists) return []
      return jsonOrNull(new TextDecoder().decode(orThrow(await fs.readFile(indexFile(projectPath))).data))
    },
    async writeIndex(projectPath: string, entries: readonly unknown[]) {
      // Replaces the whole index, so `entries` must hold the old ones too.
      orThrow(await fs.writeFile(indexFile(projectPath), JSON.stringify(entries, null, 1)), 'not written')
    },
    cutFile: (projectPath: string, path: string, section: Section) =>
      persistSection(projectPath, path, { ...section, keepAudio: true }, 'ai-upscaled'),
    joinChunks: ffmpegEncodeAPI.joinVideoChunks,
  }
}

export type UpscaleDeps = ReturnType<typeof buildUpscaleDeps>
