import { readFile } from 'node:fs/promises'
import type { GpuTenant } from '@/common/generation'
import { runProgram } from '@/host/ground/process'

const QUERY_MS = 3000
const MOST_OF_COMMAND = 200

/** More than this is in a model's way; an idle program holds about 220 MB. */
const BLOCKER_MB = 1024
/** Beside the generation server a small language model may stay: it judges pictures meanwhile. */
const COMPANION_OLLAMA_MB = 3500

export const parseTenants = (output: string): GpuTenant[] =>
  output.split('\n').flatMap((line) => {
    const [, pid, usedMb, name] = /^\s*(\d+)\s*,\s*(\d+)\s*,(.*)$/.exec(line) ?? []
    return pid ? [{ pid: Number(pid), usedMb: Number(usedMb), name: name!.trim() }] : []
  })

async function commandOf(pid: number): Promise<string> {
  const line = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')
  return line.replaceAll('\0', ' ').trim().slice(0, MOST_OF_COMMAND)
}

/** Who holds the card's memory; nobody where it can't be asked. */
export async function gpuTenants(): Promise<GpuTenant[]> {
  const query = ['--query-compute-apps=pid,used_memory,process_name', '--format=csv,noheader,nounits']
  const { code, stdout } = await runProgram('nvidia-smi', query, { timeoutMs: QUERY_MS })
  if (code !== 0) return []
  return Promise.all(
    parseTenants(stdout.toString('utf8')).map(async (tenant) => {
      const cmd = await commandOf(tenant.pid)
      return cmd ? { ...tenant, cmd } : tenant
    }),
  )
}

const everything = ({ name, cmd = '' }: GpuTenant) => `${name} ${cmd}`
const isLanguageModel = (tenant: GpuTenant) => /ollama/i.test(everything(tenant))
const OWNERS: Readonly<Record<string, (tenant: GpuTenant) => boolean>> = {
  qwen: isLanguageModel,
  comfy: (tenant) => everything(tenant).includes('ComfyUI'),
}

/** Those in the way of a model that wants the whole card. */
export const blockers = (tenants: readonly GpuTenant[], model: string): GpuTenant[] =>
  tenants.filter((tenant) => {
    if (tenant.usedMb <= BLOCKER_MB) return false
    if (Object.hasOwn(OWNERS, model) && OWNERS[model]!(tenant)) return false
    return !(model === 'comfy' && isLanguageModel(tenant) && tenant.usedMb < COMPANION_OLLAMA_MB)
  })
