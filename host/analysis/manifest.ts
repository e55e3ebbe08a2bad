import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { enginesFolder } from './paths'

export interface PipTier {
  label: string
  approxBytes: number
  packages: string[]
  platformPackages?: { win32?: string[]; default?: string[] }
  extraPackages?: string[]
  /** Installed without what they ask for themselves. */
  noDepsPackages?: string[]
  indexUrl?: string
  /** Where one system's packages come from another index. */
  platformIndexUrl?: Partial<Record<NodeJS.Platform, string>>
  requiresTiers?: string[]
  /** No stage of the engine works with it yet: nobody should load it. */
  isUnused?: boolean
}

interface RuntimeManifest {
  pythonVersion: string
  runtime: Record<string, { url: string; sha256: string; bytes?: number }>
  pipTiers: Record<string, PipTier>
}

let manifest: RuntimeManifest | undefined

export function readManifest(): RuntimeManifest {
  const file = process.env.ZQ_VDM2_MANIFEST || join(enginesFolder(), 'vdm2.json')
  manifest ??= JSON.parse(readFileSync(file, 'utf8')) as RuntimeManifest
  return manifest
}

/** The interpreter's archive for this machine; its address can be set where the usual one is out of reach. */
export function runtimeArchive() {
  const found = readManifest().runtime[`${process.platform}-${process.arch}`]
  return found && { ...found, url: process.env.ZQ_VDM2_RUNTIME_URL || found.url }
}

/** Asked tiers that the engine uses, each after those it needs. */
export function tiersToInstall(asked: readonly string[], installed: readonly string[]): string[] {
  const { pipTiers } = readManifest()
  const found: string[] = []
  const add = (name: string) => {
    const tier = pipTiers[name]
    if (!tier) throw new Error(`Unknown package tier "${name}"`)
    if (tier.isUnused || installed.includes(name) || found.includes(name)) return
    tier.requiresTiers?.forEach(add)
    found.push(name)
  }
  asked.forEach(add)
  return found
}
