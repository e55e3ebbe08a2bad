/*
 * Asks the engine's face script for the faces in a list of pictures and moments of videos. The
 * list goes to the process as JSON on its standard input, and the answer comes back as JSON on its
 * output; trouble with the process becomes an error beside the results.
 */
import { join } from 'node:path'
import type { OpenRecord } from '@/host/bridge/contract/records'
import { runProgram } from '@/host/ground/process'
import { engineDir, modelsDir } from './paths'
import { venvPython } from './runtime'
import { engineEnvironment } from './sidecar'

interface FaceBoxes {
  results: OpenRecord
  error?: string
}

/** Finds faces in pictures and moments of videos with one process for all of them. Never fails. */
export async function faceBoxes(items: unknown): Promise<FaceBoxes> {
  const model = join(modelsDir(), 'yunet', 'face_detection_yunet_2023mar.onnx')
  // What is no list is sent as an empty one.
  const input = JSON.stringify({ items: Array.isArray(items) ? items : [] })
  const { code, stdout, stderr, spawnError } = await runProgram(
    await venvPython(),
    [join(engineDir(), 'face_boxes.py'), model],
    { env: engineEnvironment(), onStart: (child) => child.stdin!.end(input) },
  )
  if (spawnError) return { results: {}, error: spawnError }
  // Libraries may print lines of their own before it, so only the last line counts as the answer.
  const last = stdout.toString('utf8').trim().split('\n').pop()
  try {
    const answer = { results: {}, ...JSON.parse(last || '{}') } as FaceBoxes
    // What was found is kept even when the process ends badly, together with the end of its
    // messages.
    return code === 0 ? answer : { ...answer, error: `exit ${code}: ${stderr.slice(-400)}` }
  } catch {
    return { results: {}, error: `unreadable answer (exit ${code}): ${stderr.slice(-400)}` }
  }
}
