/*
 * Keeps the state of analysis runs in a map outside React, keyed by media id, so a run goes on and
 * stays readable when its dialog closes. A start passes through whileAtWork to analyse, which
 * registers an abort controller, lets follow turn events into progress, and writes the result or
 * the failure through change. Components read that map with useAnalysisRun. An entry in
 * controllers marks an id as at work: it bars a second start and keeps a reload from disk from
 * overwriting a live run.
 */
import { useSyncExternalStore } from 'react'
import { safeId, type Vdm2Record } from '@/common/analysis'
import { messageOf } from '@/common/basics'
import { filePathOf, withSlashes } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { createListeners } from '@/common/store'
import {
  type AnalysisEvent,
  type AnalysisPreset,
  analyzeClipLocal,
  eventWords,
  readAnalysisRecord,
} from '@/making/analysis'
import { whileAtWork } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import { noteFindings } from './knowledge'

interface AnalysisRunState {
  status: 'idle' | 'running' | 'stopping' | 'done'
  progress?: number
  words?: string
  error?: string
  record?: Vdm2Record
  reportPath?: string | null
  keptPath?: string | null
}

interface AnalysisOrder {
  preset: AnalysisPreset
  /** Speech is written down, too, though that has to be loaded first. */
  loadsSpeech: boolean
}

/**
 * One shared object, because useSyncExternalStore compares snapshots by identity: a new object on
 * each read of an unknown id would render without end.
 */
const IDLE: AnalysisRunState = { status: 'idle' }
const runs = new Map<string, AnalysisRunState>()
const controllers = new Map<string, AbortController>()
const { subscribe, tell } = createListeners()

function change(id: string, state: AnalysisRunState) {
  runs.set(id, state)
  tell()
}

export const useAnalysisRun = (id: string) => useSyncExternalStore(subscribe, () => runs.get(id) ?? IDLE)

const follow = (id: string) => (event: AnalysisEvent) => {
  const { status } = runs.get(id) ?? IDLE
  if (event.stage !== 'runtime' && event.stage !== 'analyze') return
  const words = eventWords(event)
  // Events can still arrive after a stop was asked for, so "stopping" is kept and doesn't flip
  // back to "running".
  change(id, { status: status === 'stopping' ? status : 'running', progress: event.progress, words })
}

/** Media whose dialog is open: it shows how their analysis ends. */
const watched = new Set<string>()

export function watchAnalysis(id: string) {
  watched.add(id)
  return () => void watched.delete(id)
}

function tellEnd({ id, name }: MediaItem, error?: string) {
  if (watched.has(id)) return
  if (error) globalToast.error(`„${name}“ konnte nicht analysiert werden: ${error}`)
  else globalToast.success(`„${name}“ ist analysiert. Der Bericht steht im Menü dieses Videos.`, 6000)
}

/** Goes on when the dialog closes; what an earlier analysis found is not measured again. */
export const startAnalysis = (item: MediaItem, projectPath: string | null, order: AnalysisOrder) =>
  whileAtWork(projectPath, (gone) => analyse(item, projectPath, order, gone))

async function analyse(item: MediaItem, projectPath: string | null, order: AnalysisOrder, gone: AbortSignal) {
  const sourcePath = filePathOf(item.path || item.url)
  const { id } = item
  if (!sourcePath || controllers.has(id)) return
  const controller = new AbortController()
  // Set in the same synchronous stretch as the check above, so two quick starts for one id can't
  // both get through.
  controllers.set(id, controller)
  gone.addEventListener('abort', () => controller.abort())
  let before = runs.get(id) ?? IDLE
  change(id, { status: 'running', words: 'Die Analyse wird vorbereitet…' })
  try {
    // Disk is asked only when memory holds no record. What is found serves twice: its keptPath
    // becomes baseRecord, and it is the state to return to on failure.
    if (!before.record) before = (await earlierAnalysis(item, projectPath)) ?? before
    const result = await analyzeClipLocal({
      sourcePath,
      mediaId: id,
      projectPath: projectPath ?? undefined,
      ...order,
      baseRecord: before.keptPath ?? undefined,
      signal: controller.signal,
      onEvent: follow(id),
    })
    const { record, reportPath, keptPath, jsonPath } = result
    change(id, { status: 'done', record, reportPath, keptPath: keptPath ?? jsonPath })
    if (projectPath && !gone.aborted) await noteFindings(projectPath, id, record)
    if (!controller.signal.aborted) tellEnd(item)
  } catch (error) {
    // A run that fails or is stopped falls back to the earlier record if there is one, otherwise
    // to idle. After an abort the reason stays undefined, so neither an error nor a toast appears.
    const status = before.record ? 'done' : 'idle'
    const reason = controller.signal.aborted ? undefined : messageOf(error)
    change(id, { ...before, status, error: reason })
    if (reason) tellEnd(item, reason)
  } finally {
    controllers.delete(id)
  }
}

export function stopAnalysis(id: string) {
  // The abort is only a signal; "stopping" stands until analyse ends and writes the final state.
  controllers.get(id)?.abort()
  change(id, { ...runs.get(id), status: 'stopping', words: 'Wird beendet…' })
}

async function earlierAnalysis({ id }: MediaItem, projectPath: string | null) {
  if (!projectPath) return
  const folder = `${withSlashes(projectPath)}/analysis/${safeId(id)}`
  const jsonPath = `${folder}/vdm2.json`
  const { exists } = await globalThis.desktopApi!.fs.exists(jsonPath)
  // A record that can't be read counts as none.
  const record = exists && (await readAnalysisRecord(jsonPath).catch(() => null))
  if (!record) return
  return { status: 'done', record, reportPath: `${folder}/vdm2-report.md`, keptPath: jsonPath } as const
}

/** What lies in the project counts: with another file for its medium, an analysis is gone. */
export async function loadEarlierAnalysis(item: MediaItem, projectPath: string | null) {
  // Reading takes time, so controllers is checked only afterwards: a run begun meanwhile keeps its
  // state. An error already shown survives the reload.
  const found = await earlierAnalysis(item, projectPath)
  if (projectPath && !controllers.has(item.id))
    change(item.id, { ...(found ?? IDLE), error: runs.get(item.id)?.error })
}
