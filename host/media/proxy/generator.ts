/*
 * Keeps the encodes that projects ask for in one queue and runs them one after another. addToQueue
 * puts a job in memory, writes the project's stored list and wakes processQueue, which hands each
 * job to generateProxy and tells listeners by events. The stored list mirrors the waiting jobs and
 * the running one, so a change of these is followed by persistQueue, except where stopAll and
 * forget leave the list for later. When a project is opened, hydrateQueueFromDisk has to come
 * before queueMissingProxies, because the first job added rewrites the list.
 */
import { EventEmitter } from 'node:events'
import { readdir, rm, stat, unlink } from 'node:fs/promises'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import { mayFail, pick } from '@/common/basics'
import { assetNeedsProxy } from '@/common/media'
import type { HandlerResult } from '@/common/results'
import {
  ensureFolder,
  failed,
  isEqualOrUnder,
  isOwnPlace,
  isPlainFileName,
  pathExists,
  readJsonFile,
  withFileAlone,
  writeJsonFile,
} from '@/host/ground'
import { assetSourcePath, assetStore, usedMediaIds } from './assetStore'
import { generateProxy, isCompleteCopy, type MadeProxy, PROXY_FOLDER, type ProxySource } from './encode'

interface ProxyJob extends ProxySource {
  id: string
  status: 'queued' | 'processing' | 'completed' | 'failed'
  /** Percent. */
  progress: number
  result?: MadeProxy
  error?: string
  /** Only makes scrubbing smoother: goes behind those that a preview waits for. */
  isLater?: boolean
}

interface ProxyProgressEvent {
  jobId: string
  assetUuid: string
  progress: number
}

interface ProxyEvents {
  'queue-updated': [ProxyJob[]]
  'job-started': [ProxyJob]
  progress: [ProxyProgressEvent]
  'job-completed': [ProxyJob]
  'job-failed': [ProxyJob]
}

/**
 * Abort reason that sets cancel apart from forget: a cancelled job is struck from the stored list
 * without 'job-failed', a forgotten one stays listed.
 */
const CANCELLED = 'cancelled'
const STORED = ['id', 'projectPath', 'assetUuid', 'assetPath', 'profile', 'isLater'] as const

const queueFile = (projectPath: string) => join(projectPath, 'cache', 'proxy-queue.json')

/** Makes light copies one at a time. Pending ones are kept in their project and outlive a crash. */
export class ProxyGenerator extends EventEmitter<ProxyEvents> {
  /**
   * Needed jobs stand before those for later; the running one is no longer in here.
   */
  queue: ProxyJob[] = []
  currentJob: ProxyJob | null = null
  /**
   * Stands for the current run of processQueue as well as ending it: a run that no longer finds
   * its own controller here stops taking jobs.
   */
  private running: AbortController | null = null
  /** Ends the current job alone. */
  private leaving: AbortController | null = null
  /**
   * Keeps a late persistQueue from taking the emptied queue for finished work and deleting the
   * stored list.
   */
  private isStopped = false

  /**
   * An asset has at most one pending job in a project. The same profile and source give back the
   * known job; a change of either cancels it and queues a new one.
   */
  addToQueue(
    projectPath: string,
    assetUuid: string,
    assetPath: string,
    wished?: string,
    isLater = false,
  ): HandlerResult<{ jobId: string; alreadyQueued?: true }> {
    if (!projectPath || !isAbsolute(projectPath)) return failed('proxy needs an absolute project path')
    if (!assetUuid || !assetPath) return failed('proxy needs an asset id and source path')
    if (!isPlainFileName(assetUuid)) return failed('proxy needs a plain asset id')

    const known = this.jobOf(projectPath, assetUuid)
    // Without a wish the pending job keeps its profile: with 480p pending, a request for the same
    // source that names none means 480p and adds nothing.
    const profile = wished ?? known?.profile ?? '720p'
    if (known?.profile === profile && resolve(known.assetPath) === resolve(assetPath))
      return { success: true, jobId: known.id, alreadyQueued: true }
    this.leaveFile(projectPath, assetUuid)

    // Must come before persistQueue, which writes nothing while this is set.
    this.isStopped = false
    const id = `${assetUuid}_${Date.now()}`
    const job: ProxyJob = { id, projectPath, assetUuid, assetPath, profile, status: 'queued', progress: 0 }
    // With two needed jobs and three for later, a needed one goes in at index 2, behind its equals
    // and before the rest.
    if (isLater) this.queue.push({ ...job, isLater })
    else this.queue.splice(this.queue.filter((other) => !other.isLater).length, 0, job)
    this.emit('queue-updated', this.queue)
    void this.persistQueue(projectPath)
    void this.processQueue()
    return { success: true, jobId: id }
  }

  cancel(jobId: string): void {
    const job = this.pendingJobs().find(({ id }) => id === jobId)
    if (!job) return
    this.queue = this.queue.filter((other) => other !== job)
    if (job !== this.currentJob) return void this.persistQueue(job.projectPath)
    // Cleared before the abort, so that the job no longer counts as pending while its encode winds
    // down, and another for the same asset can be queued at once. processQueue then updates the
    // stored list.
    this.currentJob = null
    this.leaving?.abort(CANCELLED)
  }

  /** For a medium that gets another file: a copy of the former one must not take its place. */
  leaveFile(projectPath: string, assetUuid: string): void {
    const job = this.jobOf(projectPath, assetUuid)
    if (job) this.cancel(job.id)
  }

  /** Ends the running encode; what was pending stays stored and goes on when its project is opened again. */
  stopAll(): void {
    this.isStopped = true
    this.queue = []
    this.currentJob = null
    this.running?.abort()
    // A later addToQueue can thus start a new run without waiting for the old one to end.
    this.running = null
  }

  /**
   * Gives up what is made for a project, or for all in a folder, which is about to leave its place. What was pending
   * stays stored there.
   */
  forget(folder: string): void {
    const isTheirs = ({ projectPath }: ProxyJob) => isEqualOrUnder(projectPath, folder)
    this.queue = this.queue.filter((job) => !isTheirs(job))
    // Without the reason CANCELLED, processQueue leaves the stored list as it is, with this job
    // still in it.
    if (this.currentJob && isTheirs(this.currentJob)) this.leaving?.abort()
  }

  /** Queues again what was pending when the editor ended. */
  async hydrateQueueFromDisk(projectPath: string): Promise<{ success: true; restored: number }> {
    const stored = projectPath
      ? await readJsonFile<Partial<ProxyJob>[]>(queueFile(projectPath)).catch(() => null)
      : null
    if (!Array.isArray(stored) || stored.length === 0) return { success: true, restored: 0 }

    const { assets } = await assetStore().loadIndex(projectPath)
    const used = await usedMediaIds(projectPath)
    let restored = 0
    for (const job of stored) {
      // Without a set of used media no job is dropped as unused.
      if (!job?.assetUuid || !job.assetPath || (used && !used.has(job.assetUuid))) continue
      if (assets[job.assetUuid]?.proxy_available || !(await pathExists(job.assetPath))) continue
      const { assetUuid, assetPath, profile = '720p', isLater } = job
      if (this.addToQueue(projectPath, assetUuid, assetPath, profile, isLater).success) restored++
    }
    console.log(`[ProxyGenerator] Hydrated ${restored} pending proxy job(s) from previous session`)
    return { success: true, restored }
  }

  /** Looks through a project that is being opened for videos that need a light copy and have none. */
  async queueMissingProxies(projectPath: string): Promise<{ success: true; queued: number }> {
    if (!projectPath) return { success: true, queued: 0 }
    const { loadIndex, updateAsset } = assetStore()
    const { assets } = await loadIndex(projectPath)
    const used = await usedMediaIds(projectPath)
    await this.removeStalePartials(projectPath)

    let queued = 0
    for (const [uuid, asset] of Object.entries(assets)) {
      if (!assetNeedsProxy(asset) || (used && !used.has(uuid))) continue
      const source = assetSourcePath(projectPath, asset)
      const proxy = asset.proxy_available ? proxyFileOf(projectPath, asset.proxy_path) : null
      const copy = proxy && (await stat(proxy).catch(() => null))
      if (copy) {
        // The size noted in the index spares the look through a copy on each opening. Without a
        // source the copy is kept, since nothing could be compared or rebuilt.
        if (!source || copy.size === asset.proxy_size) continue
        if (await isCompleteCopy(proxy, source)) {
          await updateAsset(projectPath, uuid, { proxy_size: copy.size })
          continue
        }
        console.log('[ProxyGenerator] Proxy is incomplete, rebuilding:', proxy)
        if (await isOwnPlace(proxy, projectPath)) await rm(proxy, { force: true }).catch(() => {})
      }
      if (!source || !(await pathExists(source))) continue
      // Has to be noted before queueing: after a crash, hydrateQueueFromDisk skips assets whose
      // proxy counts as available.
      await updateAsset(projectPath, uuid, {
        needs_proxy: true,
        proxy_available: false,
        proxy_status: 'pending',
      })
      const answer = this.addToQueue(projectPath, uuid, source)
      if (answer.success && !answer.alreadyQueued) queued++
    }
    if (queued > 0) console.log(`[ProxyGenerator] Queued ${queued} missing proxy job(s) for ${projectPath}`)
    return { success: true, queued }
  }

  async deleteProxy(projectPath: string, assetUuid: string): Promise<HandlerResult> {
    console.log(`[ProxyGenerator] Deleting proxy for ${assetUuid}`)
    try {
      const { loadIndex, updateAsset } = assetStore()
      const asset = (await loadIndex(projectPath)).assets[assetUuid]
      if (!asset?.proxy_available) return failed('Kein Proxy vorhanden')
      const path = proxyFileOf(projectPath, asset.proxy_path)
      if (!path || !(await isOwnPlace(path, projectPath)))
        return failed(`Proxy lies outside of ${PROXY_FOLDER}`)
      // Deleted first: if that throws, the index still names the copy.
      await unlink(path)
      await updateAsset(projectPath, assetUuid, { proxy_available: false, proxy_path: null })
      return { success: true }
    } catch (error) {
      return { success: false, error: (error as Error).message }
    }
  }

  /**
   * Without a running job this is the queue itself, so callers must not change the result.
   */
  private pendingJobs = () => (this.currentJob ? [...this.queue, this.currentJob] : this.queue)

  private jobOf = (projectPath: string, assetUuid: string) =>
    this.pendingJobs().find((job) => job.projectPath === projectPath && job.assetUuid === assetUuid)

  private async processQueue() {
    // A running loop reads the queue again after each job, so it finds new ones by itself.
    if (this.running) return
    const run = new AbortController()
    // Set before the wait below, or a second call would start a second loop.
    this.running = run
    // Whoever queued the job hears its identifier before the first event.
    await Promise.resolve()
    while (this.running === run && this.queue.length > 0) {
      const job = this.queue.shift()!
      this.currentJob = job
      job.status = 'processing'
      this.emit('job-started', job)
      const leaving = new AbortController()
      this.leaving = leaving
      try {
        const signal = AbortSignal.any([run.signal, leaving.signal])
        job.result = await generateProxy(job, signal, (progress) => {
          job.progress = progress
          this.emit('progress', { jobId: job.id, assetUuid: job.assetUuid, progress })
        })
        job.status = 'completed'
        this.emit('job-completed', job)
      } catch (error) {
        job.status = 'failed'
        job.error = (error as Error).message
        console.error(`[ProxyGenerator] Proxy for ${job.assetUuid} failed:`, job.error)
        if (leaving.signal.reason !== CANCELLED) this.emit('job-failed', job)
      }
      // After stopAll, a newer run may have its own job in currentJob, which this one must not
      // clear.
      if (this.running === run) {
        this.currentJob = null
        // Completed, failed and cancelled jobs leave the stored list; after forget it stays
        // untouched.
        if (!leaving.signal.aborted || leaving.signal.reason === CANCELLED)
          void this.persistQueue(job.projectPath)
      }
    }
    if (this.running === run) this.running = null
  }

  private async persistQueue(projectPath: string) {
    const path = queueFile(projectPath)
    await mayFail('[ProxyGenerator] Failed to persist queue:', () =>
      withFileAlone(path, async () => {
        // Checked inside the callback, as the generator may have been stopped or the project moved
        // since the call; ensureFolder would otherwise create its folder anew.
        if (this.isStopped || !(await pathExists(projectPath))) return
        await ensureFolder(dirname(path))
        const jobs = this.pendingJobs()
          .filter((job) => job.projectPath === projectPath)
          .map((job) => ({ ...pick(job, STORED), status: 'queued' }))
        if (!(await isOwnPlace(path, projectPath))) return
        if (jobs.length === 0) await rm(path, { force: true })
        else await writeJsonFile(path, jobs, { writeBackup: false })
      }),
    )
  }

  /** Halves of copies that a crash left behind. */
  private async removeStalePartials(projectPath: string) {
    const folder = join(projectPath, PROXY_FOLDER)
    if (!(await isOwnPlace(join(folder, 'x'), projectPath))) return
    const own = this.currentJob?.projectPath === projectPath ? this.currentJob.assetUuid : null
    for (const name of await readdir(folder).catch(() => [])) {
      // Partial files carry the asset id in front, so the one being written now is spared, such as
      // film_720p30.partial.mp4 for film.
      if (!/\.partial\.(mp4|webm)$/.test(name) || (own && name.startsWith(own))) continue
      await rm(join(folder, name), { force: true }).catch(() => {})
    }
  }
}

/** The index of a project from elsewhere may name any file; only copies in the proxy folder are ours. */
function proxyFileOf(projectPath: string, proxyPath: string | null): string | null {
  if (!proxyPath) return null
  const folder = resolve(projectPath, PROXY_FOLDER)
  const path = resolve(projectPath, proxyPath)
  // With the project at /p, "../x.mp4" resolves to /x.mp4 and gives null, and so does the folder
  // itself.
  return path !== folder && isEqualOrUnder(path, folder) ? path : null
}
