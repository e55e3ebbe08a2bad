import type { ChildProcess } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '@/host/ground'
import { spawnTied } from '@/host/ground/process'
import { endProcess, hasEnded } from '@/host/ground/supervise'
import type { Launch } from './settings'

interface ServerSettings<Health> {
  /** What the server says about itself; null while it doesn't answer. Never fails. */
  probe(): Promise<Health | null>
  /** How to start one of our own; null where none is installed. */
  command(): Promise<Launch | null> | Launch | null
  readyWithinMs: number
  pauseMs?: number
}

type ServerStart<Health> =
  | { health: Health; started: boolean }
  | { health: null; why: 'missing' | 'silent' }
  | { health: null; why: 'failed'; message: string }

interface LocalServer<Health> {
  /** Takes a server that answers, whoever started it, or starts one. Who comes meanwhile gets the same answer. */
  ensure(): Promise<ServerStart<Health>>
  /** Ends only a server that was started here; tells whether there was one. */
  stop(graceMs?: number): Promise<boolean>
}

/** A server on this computer that speaks HTTP: probed, adopted or owned, and ended with the host. */
export function createServer<Health>(settings: ServerSettings<Health>): LocalServer<Health> {
  const { probe, command, readyWithinMs, pauseMs = 1000 } = settings
  let own: ChildProcess | null = null
  let starting: Promise<ServerStart<Health>> | null = null
  const isOwn = () => own !== null && !own.killed && !hasEnded(own)

  const launch = ({ program, args, cwd, env }: Launch) => {
    const child = spawnTied(program, args, { cwd, env, stdio: 'ignore' })
    own = child
    const forget = () => {
      if (own === child) own = null
    }
    child.on('error', forget).on('exit', forget)
  }

  const start = async (): Promise<ServerStart<Health>> => {
    // One that is still loading is waited for, never doubled.
    if (!isOwn()) {
      const launched = await command()
      if (!launched) return { health: null, why: 'missing' }
      launch(launched)
    }
    const begin = performance.now()
    while (isOwn() && performance.now() - begin < readyWithinMs) {
      await sleep(pauseMs)
      const health = await probe()
      if (health) return { health, started: true }
    }
    return { health: null, why: 'silent' }
  }

  const ensure = async () => {
    const health = await probe()
    if (health) return { health, started: false }
    starting ??= start()
      .catch((error) => ({ health: null, why: 'failed' as const, message: messageOf(error) }))
      .finally(() => {
        starting = null
      })
    return starting
  }

  const stop = async (graceMs = 5000) => {
    const child = own
    own = null
    if (!child || hasEnded(child)) return false
    await endProcess(child, graceMs)
    return true
  }

  return { ensure, stop }
}
