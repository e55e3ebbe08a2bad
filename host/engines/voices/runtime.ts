/*
 * Works out which Python packages a voice model needs, tells how large they are, and installs
 * those that are missing. Status and installation both read the tiers from voices.json anew and
 * expand them through tiersOf, so they agree on what belongs to a model. An interpreter named in
 * ZQ_VOICES_PYTHON goes before the managed environment, and nothing is installed for it.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { enginesFolder, type InstallSteps, ownEnvironment, type PipTier } from '@/host/analysis'
import { pathExists } from '@/host/ground'
import { requireFreeDisk } from '@/host/ground/download'
import { cacheDir, engineDir, ensureDirs, homeDir } from './paths'

const environment = ownEnvironment(homeDir, '0.1.0')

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
  // Depth first, and the Set keeps the first place of a name: if a needs b and c, and c needs b,
  // the result is b, c, a. The tiers must not need each other in a circle, or this never ends.
  const needed = (tiers[name]?.requiresTiers ?? []).flatMap((other) => tiersOf(tiers, other))
  return [...new Set([...needed, name])]
}

/** An interpreter that has the engine's packages already, for those who keep their own. */
const ownPython = () => process.env.ZQ_VOICES_PYTHON || ''

export async function status() {
  const tiers = await readTiers()
  // A tier that several models share counts in full for each of them, so the sizes of two models
  // can't simply be added.
  const sizeOf = (name: string) =>
    tiersOf(tiers, name).reduce((sum, tier) => sum + (tiers[tier]?.approxBytes ?? 0), 0)
  const models = Object.keys(MODEL_SIZES).map((name) => [name, { approxBytes: sizeOf(name) }])
  return {
    pythonPath: ownPython() || ((await environment.installed()).length > 0 ? environment.python() : ''),
    engineSourceOk: await pathExists(join(engineDir(), '__main__.py')),
    models: Object.fromEntries(models) as Record<VoiceModel, { approxBytes: number }>,
  }
}

export async function ensureModelRuntime({ model, ...steps }: { model: VoiceModel } & InstallSteps) {
  if (ownPython()) return
  await ensureDirs()
  const tiers = await readTiers()
  const installed = await environment.installed()
  const missing = tiersOf(tiers, model).filter((name) => !installed.includes(name))
  if (missing.length === 0) return
  // Counts the weights and only the packages still missing: for kokoro with tiers of 200 and 100
  // MB to go, 330 + 300 = 630 MB.
  const sum = missing.reduce<number>((bytes, name) => bytes + tiers[name]!.approxBytes, MODEL_SIZES[model])
  await requireFreeDisk(homeDir(), 'the local voices', sum)
  await environment.install(tiers, missing, { ...steps, cache: cacheDir() })
}
