/*
 * Finds the interpreter, the worker script and the model files, and turns them into the worker's
 * command line. Files are looked up at each call, so a model added later counts when the next
 * worker starts.
 */
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { enginesFolder } from '@/host/analysis'
import { comfyPython, comfySettings } from '@/host/engines/comfy'

const SCRIPT = 'upscale_worker.py'
const FACE_FINDER = 'detection_Resnet50_Final.pth'

/** The upscaler runs on the generation server's interpreter and models. */
export function paths() {
  const { root } = comfySettings()
  const model = (...path: string[]) => join(root, 'models', ...path)
  return {
    python: comfyPython(root),
    double: model('upscale_models', 'RealESRGAN_x2plus.pth'),
    quadruple: model('upscale_models', 'RealESRGAN_x4plus.pth'),
    video: model('upscale_models', 'realesr-general-wdn-x4v3.pth'),
    faces: model('facerestore_models', 'GFPGANv1.4.pth'),
    faceFinder: model('facedetection', FACE_FINDER),
    worker: process.env.ZQ_UPSCALE_WORKER || join(enginesFolder(), SCRIPT),
  }
}

/**
 * Only these three are required; workerArgs leaves out the other models when they are missing.
 */
export function available(): boolean {
  const { python, double, worker } = paths()
  return [python, double, worker].every(existsSync)
}

/**
 * Faces need both files: with only one of them there, neither face argument is passed. The worker
 * gets the finder's folder, not its path.
 */
export function workerArgs(ffmpeg: string): string[] {
  const { worker, double, quadruple, video, faces, faceFinder } = paths()
  return [
    ...[worker, '--serve', '--model', double],
    ...(existsSync(quadruple) ? ['--model', quadruple] : []),
    ...(existsSync(video) ? ['--video-model', video] : []),
    ...(existsSync(faces) && existsSync(faceFinder)
      ? ['--face', faces, '--face-dir', dirname(faceFinder)]
      : []),
    ...['--ffmpeg', ffmpeg],
  ]
}
