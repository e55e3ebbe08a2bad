/*
 * Hands each section writer the parts of the record it reads; the keys and shapes returned here
 * are the type that the sections are checked against.
 */
import type { Vdm2Record } from '@/common/analysis'

export function proseSectionInputs(record: Vdm2Record) {
  const media = record.media ?? {}
  const stages = record.stages ?? {}
  // A stage that is undefined becomes null, so that writers meet one form of missing.
  const { asr = null, music = null, ocr = null, action = null, scene = null, flow = null } = stages
  const { color = null, track = null, detect = null, pose = null, quality = null, depth = null } = stages
  const shots = stages.shots?.shots ?? []
  // The hook gets the first two shots only, while motion, breakdown and standout get them all.
  return {
    transcript: { asr },
    music: { music, asr, media, record },
    concept: { record, ocr, asr, action, media, scene },
    hook: { record, shots: shots.slice(0, 2), ocr, asr, music, flow, scene },
    frame: { media, color, scene },
    picture: { record, track, detect, pose, color, scene },
    look: { color, quality, depth, media, scene },
    type: { record, ocr, media, scene },
    motion: { record, shots, flow, media, music },
    breakdown: { record, shots },
    standout: { shots, flow, color },
    notes: { record },
  }
}

export type ProseInputs = ReturnType<typeof proseSectionInputs>
