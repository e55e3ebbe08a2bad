/*
 * Carries a run from its videos to the analyses that its plan is made from. Saved analyses are
 * returned at once if they cover the reference and each target; otherwise the reference is checked
 * for a likely mix-up, the set is analysed with progress in the chat, and the picture box is
 * measured. The result also names the analysis source, which is null for saved analyses. Errors of
 * the analysis are shown in the chat and thrown on, so the caller has to handle them.
 */
import {
  analyseSetSelective,
  analysisSourceFieldFor,
  clipDurationOf,
  engineDeclarationWarning,
  type UploadAnalysis,
  type UploadFile,
} from '@/making/analysis'
import type { loadPresets } from '@/making/chat/saved'
import { type AnalysisPlan, fetchAnalysisPlan, fetchAnalysisSkim } from '@/making/pro/gateway'
import type { Analyses } from '../director'
import { howFar, type RunChat } from '../progress'
import { measureReferencePictureBox } from './reference'
import { analysisPlanLines, referenceCheck, targetName } from './texts'

interface AnalysisStep {
  chat: RunChat
  reference: UploadFile | null
  targets: readonly UploadFile[]
  /** Chosen by nobody, so there is nothing to warn of. */
  isOwnReference: boolean
  engine: string
  prompt: string
  fullAnalysis: boolean
  preset?: Awaited<ReturnType<typeof loadPresets>> | null
  keptReference?: UploadAnalysis | null
  keptTargets?: readonly (UploadAnalysis | null)[] | null
  measureBox?: boolean
}

export interface AnalysisStepResult {
  analyses: Analyses
  analysisSource: string | null
}

/**
 * A duration that cannot be read becomes 0, which referenceCheck takes as unknown, so one
 * unreadable file does not spoil the comparison.
 */
const factsOf = async (file: UploadFile) => ({
  name: file.name ?? '',
  size: file.size ?? 0,
  duration: await clipDurationOf(file).catch(() => 0),
})

async function warnOfReference({ chat, reference, targets, isOwnReference }: AnalysisStep): Promise<void> {
  if (!reference || isOwnReference) return
  // The reference goes in first, so that the first entry is its facts and the rest are those of
  // the targets.
  const [facts, ...others] = await Promise.all([reference, ...targets].map(factsOf))
  const warning = referenceCheck(facts!, others)
  if (warning) chat.notice(warning)
}

/** Analyses the videos of a run as far as its request needs that. */
export async function analysisStep(step: AnalysisStep): Promise<AnalysisStepResult> {
  const { chat, reference, targets, engine, prompt, fullAnalysis, preset, measureBox = true } = step
  const { signal } = chat
  const name = engine.toUpperCase()
  // With no targets the second condition holds by itself, so a saved reference is then enough. One
  // missing target analysis sends the run down the full path, where the saved ones are still
  // passed along.
  const isSaved = preset?.reference && targets.every((_, index) => preset.targets[index])
  if (isSaved) {
    chat.notice('Gespeicherte Analysen werden verwendet — keine neue VDM-Analyse.')
    const { targets: saved, pictureBox } = preset
    return {
      analyses: {
        reference: preset.reference,
        targets: saved,
        target: saved[0] ?? null,
        ...(pictureBox ? { pictureBox } : {}),
      },
      analysisSource: null,
    }
  }
  // Checked after the saved case, which needs no reference file at all.
  if (!reference) throw new Error('Es fehlt ein Video, dem der Schnitt folgen soll.')
  const warning = await engineDeclarationWarning(engine)
  if (warning) chat.notice(warning)
  const running = `${name}-Analyse läuft…`
  chat.label(running)
  const { patch, done, failed } = chat.analysis({ engine: name, statusText: running })
  const label = `Schritt 2/3 — ${name}-Analyse`
  try {
    // The warning is a courtesy: if it fails, the analysis goes ahead. It is awaited so that it
    // stands in the chat before the long work begins.
    await warnOfReference(step).catch(() => {})
    const set = await analyseSetSelective<AnalysisPlan>(reference, targets, {
      engine,
      signal,
      prompt,
      full: fullAnalysis,
      preset: { reference: step.keptReference ?? (preset?.reference as UploadAnalysis | null | undefined) },
      keptTargets: step.keptTargets ?? (preset?.targets as (UploadAnalysis | null)[] | undefined),
      gateway: { skim: fetchAnalysisSkim, plan: fetchAnalysisPlan },
      // For the second of three targets in the skim phase with engine vdm2, the text starts with
      // "VDM2-Überblick Target 2/3". The reason goes into the chat entry alone, since the label
      // has room for one line.
      onProgress({ clip, index = 0, phase, why, ...news }) {
        const count = targets.length > 1 ? `/${targets.length}` : ''
        const who = clip === 'reference' ? 'Referenz' : `${targetName(index, targets.length)}${count}`
        const part = phase === 'skim' ? 'Überblick' : 'Analyse'
        const text = `${name}-${part} ${who} — ${howFar(news)}`
        chat.label(text)
        patch({ clip: who, statusText: why ? `${text}\n${why}` : text })
      },
    })
    const measured = measureBox && (await measureReferencePictureBox(reference, { chat }))
    // A box from the preset wins over one just measured. The false of a skipped measurement
    // becomes null, and the spread below then leaves the field out.
    const pictureBox = (preset?.pictureBox as object | undefined) ?? (measured || null)
    const analysisSource = await analysisSourceFieldFor(engine, { explicit: true })
    const { transport, cached } = set.reference
    const from = `${transport || 'unbekannt'}${cached ? ' · Server-Cache' : ''}`
    const detail = [
      `Analyse: ${name} · ${from} · analysis_source=${analysisSource ?? 'nicht gesendet'}`,
      ...analysisPlanLines(set.analysisPlan, targets.length),
    ]
    done(label, detail)
    return { analyses: { ...set, ...(pictureBox && { pictureBox }) }, analysisSource }
  } catch (error) {
    // The entry is closed as failed before the error goes on, and the label is cleared in both
    // outcomes.
    failed(error, label, ['Der Grund steht unten.'])
    throw error
  } finally {
    chat.label('')
  }
}
