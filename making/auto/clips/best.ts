/*
 * Makes a first take of a shot, measures it and decides whether more are worth making. Standing or
 * lame takes are dealt with first, then jumps in whichever take was kept. Retakes need the leave
 * of the work object, and one that fails leaves the present take in place. The count includes
 * takes that failed, so the caller learns how many were tried.
 */
import { messageOf, withComma } from '@/common/basics'
import { isDiskFull } from '@/common/reasons'
import { isCancel } from '@/making/model'
import { nextCameraMove, STILL_CAMERA } from '@/making/script'
import { readShot } from '../prompts/seen'
import { detectFreeze, detectJump, isAtEnd, jumpRatio, LEAST_SCORE } from './motion'
import { makeTake, type PreparedShot, type Take, type TakeOptions } from './take'
import type { ClipWork } from './work'

/** Free memory of the card, in MB, that the long way of an engine needs. */
const LONG_WAY_MB = 10_000

/**
 * A take that moves beats a frozen one whatever the scores say. Otherwise the second must score
 * higher, so a tie keeps the first; if a score is missing, the second wins.
 */
function livelier(first: Take, second: Take, fps?: number): Take {
  const isFrozen = ({ motion }: Take) => motion !== null && detectFreeze(motion, fps) !== null
  if (isFrozen(first) !== isFrozen(second)) return isFrozen(first) ? second : first
  return first.score !== null && second.score !== null && second.score <= first.score ? first : second
}

const jumpOf = ({ motion }: Take) => motion && detectJump(motion)

/**
 * Takes of a shot until one moves without jumping; the calmest one is better than a standing picture. Answers how many
 * were made, and the jump that is left.
 */
export async function bestTake(prepared: PreparedShot, work: ClipWork) {
  const { shot } = prepared
  const { engine, deps, ctl } = work
  const warn = (message: string) => work.warn(shot.id, message)
  const { distilled, vramFreeMb } = deps.localVideoOptions
  let takes = 0
  const make = (options: TakeOptions) => {
    takes++
    return makeTake(prepared, options, work)
  }

  /** A further take that can't be had costs nobody the one that is there. */
  const makeAgain = (options: TakeOptions): Promise<Take | null> =>
    make(options).catch((error: unknown) => {
      // A stop, a cancellation or a full disk must end the work; swallowed here, they would look
      // like one more failed retake.
      ctl.throwIfStopped()
      if (isCancel(error) || isDiskFull(error)) throw error
      warn(`Der neue Versuch ist gescheitert (${messageOf(error)}) — der vorige Clip bleibt.`)
      return null
    })

  // Not caught: without a first take there is nothing to fall back on, and the caller has to deal
  // with the failure.
  let take = await make({ distilled })
  const freeze = take.motion && detectFreeze(take.motion, engine.fps)
  // Who speaks may stand still, and so may a picture whose camera is to hold still.
  const holds = shot.camera === STILL_CAMERA
  const isCalm = holds || readShot(shot, ctl.state().storyboard!).speaker !== null
  const isLame = !isCalm && take.score !== null && take.score < LEAST_SCORE
  if ((freeze || isLame) && work.mayRetake(shot)) {
    // Unknown memory counts as enough. With 9,999 MB free the retake stays on the short way, with
    // 10,000 it takes the long one.
    const leavesShortWay = distilled && (vramFreeMb === null || vramFreeMb >= LONG_WAY_MB)
    const cause = freeze
      ? `Clip steht ${withComma(freeze.seconds, 1)} s lang still (ab Bild ${freeze.at})`
      : `Clip bewegt sich kaum (Bewegung ${take.score}, Grenze ${LEAST_SCORE})`
    warn(
      `${cause} — neuer Versuch mit anderem Seed${leavesShortWay ? ' und dem vollen 30-Schritt-Graphen' : ''}.`,
    )
    const again = await makeAgain({
      distilled: distilled && !leavesShortWay,
      motionBoost: true,
      attempt: 1,
      camera: holds ? undefined : nextCameraMove(shot.camera),
    })
    // Must come before the jump is measured, since the livelier take may be the one that jumps.
    if (again) take = livelier(take, again, engine.fps)
    if (again && take.score !== null && take.score < LEAST_SCORE && !isCalm)
      warn(
        `Clip bleibt nahezu unbewegt (Bewegung ${take.score}) — der bessere von zwei Versuchen wird verwendet.`,
      )
  }

  let jump = jumpOf(take)
  if (!jump) return { take, takes, jump }
  const retake = async (options: Pick<TakeOptions, 'attempt' | 'isFree'>) => {
    const again = await makeAgain({ distilled: take.distilled, ...options })
    if (!again) return
    const other = jumpOf(again)
    // A retake replaces the present one only if it has no jump or a smaller ratio, so the jump
    // can't get worse by trying again.
    if (!other || jumpRatio(other) < jumpRatio(jump!)) {
      take = again
      jump = other
    }
  }
  if (work.mayRetake(shot)) {
    // A jump right at the end of a take that was held to a closing picture is blamed on that
    // picture, so the next take goes without it.
    const isFree = take.heldToEnd && isAtEnd(jump, take.motion!)
    warn(
      `Clip springt (Bild ${jump.at}: ${Math.round(jump.maxDiff)} Graustufen gegen ${withComma(jump.medianDiff, 1)} im Mittel) — neuer Versuch mit anderem Seed${isFree ? ', ohne das Schlussbild' : ''}.`,
    )
    await retake({ attempt: 2, isFree })
  }
  // Reached with the closing picture still in force, either because the second take kept it or
  // because that take was not adopted.
  if (jump && take.heldToEnd && work.mayRetake(shot)) {
    warn(`Clip springt noch (${Math.round(jump.maxDiff)} Graustufen) — dritter Versuch ohne das Schlussbild.`)
    await retake({ attempt: 3, isFree: true })
  }
  if (jump)
    warn(`Clip springt noch (${Math.round(jump.maxDiff)} Graustufen) — der ruhigere Versuch wird verwendet.`)
  return { take, takes, jump }
}
