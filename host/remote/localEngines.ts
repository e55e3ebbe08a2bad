/*
 * Keeps in one JSON file which engines this device runs on its own card and where its generation
 * server answers. The first successful read fills a copy in memory that later reads use, and a
 * change replaces that copy only once the file is written. Apart from that, checkLocalEngines asks
 * the local servers whether they answer, and stores nothing.
 */
import { join } from 'node:path'
import { attempt, recordIn } from '@/common/basics'
import type { LocalEngines } from '@/host/bridge'
import { readJsonNow, withFileAlone, writeJsonFile } from '@/host/ground'
import { askJson } from '@/host/ground/http'
import { probeReady } from '@/host/ground/supervise'
import { systemFolder } from '@/host/paths'
import { serverAddress } from '@/host/servers'

const OWN_COMFY = 'http://127.0.0.1:8188'
export const OWN_OLLAMA = 'http://127.0.0.1:11434'
const PROBE_MS = 4000
const EDITING_MODEL = 'qwen3:8b'

const file = () => join(systemFolder('userData'), 'local-engines.json')

/** The switches with what is usual in place of what is missing or wrong. */
function asEngines(value: unknown): LocalEngines {
  // Only a real true switches something on: 1 or "true" count as off.
  const { duz, image, video, comfyUrl } = recordIn(value) as Partial<LocalEngines>
  const address = String(comfyUrl ?? '').trim() || OWN_COMFY
  return { duz: duz === true, image: image === true, video: video === true, comfyUrl: address }
}

export type LocalEngineStore = ReturnType<typeof createLocalEngines>

/** What this device computes on its own card. */
export function createLocalEngines() {
  let engines: LocalEngines | undefined
  const read = () => (engines ??= asEngines(readJsonNow(file())))
  return {
    // After a failed read nothing is remembered, so the next call tries the file again.
    get: () => attempt(read, asEngines(null)),
    change(next: Partial<LocalEngines>) {
      return withFileAlone(file(), async () => {
        // Merged inside the lock, so that of two changes at once the later builds on the earlier.
        const wanted = asEngines({ ...read(), ...next })
        // If this throws, file and memory stay as they were.
        const changed = { ...wanted, comfyUrl: serverAddress(wanted.comfyUrl) }
        await writeJsonFile(file(), changed, { writeBackup: false })
        engines = changed
        return changed
      })
    },
  }
}

async function modelsOfOllama() {
  const wanted = process.env.DUZ_AGENT_MODEL || EDITING_MODEL
  const asked = askJson<{ models?: { name: string }[] }>({ url: `${OWN_OLLAMA}/api/tags`, within: PROBE_MS })
  // No answer becomes null, so a server that is off doesn't fail the whole check.
  const answer = await asked.catch(() => null)
  return { running: answer !== null, models: (answer?.models ?? []).map(({ name }) => name), wanted }
}

/** Whether the chosen models could run on this device. */
export async function checkLocalEngines({ comfyUrl: url }: LocalEngines) {
  const [ollama, running] = await Promise.all([modelsOfOllama(), probeReady(url, '/system_stats', PROBE_MS)])
  return { ollama, comfy: { running, url } }
}
