import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { enginesFolder, type InstallSteps, installTier, makeEnvironment, type PipTier } from '@/host/analysis'
import { pathExists, writeJsonFile } from '@/host/ground'
import { requireFreeDisk } from '@/host/ground/download'
import {
  cacheDir,
  engineDir,
  ensureDirs,
  homeDir,
  stampFile,
  VOICES_VERSION,
  venvDir,
  venvPython,
} from './paths'

/** Bytes of weights that each model loads on top of its packages. */
export const MODEL_SIZES = {
  kokoro: 330_000_000,
  chatterbox: 3_100_000_000,
  piper: 250_000_000,
  demucs: 85_000_000,
} as const

export type VoiceModel = keyof typeof MODEL_SIZES
export const isVoiceModel = (name: unknown): name is VoiceModel => Object.hasOwn(MODEL_SIZES, String(name))

const readTiers = async () =>
  (
    JSON.parse(await readFile(join(enginesFolder(), 'voices.json'), 'utf8')) as {
      tiers: Record<string, PipTier>
    }
  ).tiers

/** The model's own packages after those that they need. */
function tiersOf(tiers: Record<string, PipTier>, name: string): string[] {
  const needed = (tiers[name]?.requiresTiers ?? []).flatMap((other) => tiersOf(tiers, other))
  return [...new Set([...needed, name])]
}

async function installedTiers(): Promise<string[]> {
  try {
    const { version, tiers } = JSON.parse(await readFile(stampFile(), 'utf8'))
    return version === VOICES_VERSION && Array.isArray(tiers) && (await pathExists(venvPython())) ? tiers : []
  } catch {
    return []
  }
}

/** An interpreter that has the engine's packages already, for those who keep their own. */
const ownPython = () => process.env.ZQ_VOICES_PYTHON || ''

export async function status() {
  const tiers = await readTiers()
  const sizeOf = (name: string) =>
    tiersOf(tiers, name).reduce((sum, tier) => sum + (tiers[tier]?.approxBytes ?? 0), 0)
  const models = Object.keys(MODEL_SIZES).map((name) => [name, { approxBytes: sizeOf(name) }])
  return {
    pythonPath: ownPython() || ((await installedTiers()).length > 0 ? venvPython() : ''),
    engineSourceOk: await pathExists(join(engineDir(), '__main__.py')),
    models: Object.fromEntries(models) as Record<VoiceModel, { approxBytes: number }>,
  }
}

export async function ensureModelRuntime({ model, ...steps }: { model: VoiceModel } & InstallSteps) {
  if (ownPython()) return
  await ensureDirs()
  const tiers = await readTiers()
  const installed = await installedTiers()
  const missing = tiersOf(tiers, model).filter((name) => !installed.includes(name))
  if (missing.length === 0) return
  const sum = missing.reduce<number>((bytes, name) => bytes + tiers[name]!.approxBytes, MODEL_SIZES[model])
  await requireFreeDisk(homeDir(), 'the local voices', sum)
  if (installed.length === 0) await makeEnvironment(venvDir(), steps)
  for (const [index, name] of missing.entries()) {
    steps.onProgress?.({ phase: 'pip', fraction: index / missing.length, label: tiers[name]!.label })
    await installTier(venvPython(), tiers[name]!, cacheDir(), steps)
    installed.push(name)
    await writeJsonFile(stampFile(), { version: VOICES_VERSION, tiers: installed })
  }
}
