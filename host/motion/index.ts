/*
 * Ties the name of each motion job to the function that carries it out.
 */
import { handleJob } from '@/host/handlers'
import { cameraMotion } from './camera'
import { cutOut } from './cutOut'
import { faceFocus } from './faces'
import { faceLight } from './faces/light'
import { fillHole } from './fill'
import { motionFocus } from './focus'
import { planeTrack } from './plane'
import { pointTrack } from './point'

/** Measures how pictures move. */
export function registerMotionHandlers() {
  handleJob('motion:camera', cameraMotion)
  handleJob('motion:point', pointTrack)
  handleJob('motion:plane', planeTrack)
  handleJob('motion:fill', fillHole)
  handleJob('motion:cutOut', cutOut)
  handleJob('motion:faceLight', faceLight)
  // Only 'face' leads to the faces, anything else to movement; on is taken out before the stretch
  // is handed over.
  handleJob('motion:focus', ({ on, ...stretch }, job) =>
    (on === 'face' ? faceFocus : motionFocus)(stretch, job),
  )
}
