import { whereNow } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { endOfCut } from './parts'

interface Piece {
  /** Where the plan believes it to begin. */
  planned: number
  start: number
  length: number
}

/** Tells where a moment of the plan lies in the film: clips that stayed, or came out shorter, move what follows. */
export class PlanClock {
  private readonly pieces: Piece[] = []
  private next: number | null = null

  /** The film as the plan knows it, and as it is now: somebody may have cut it meanwhile. */
  constructor(
    private readonly planned: EditorState,
    private readonly film: EditorState,
  ) {}

  /** The main track begins anew, behind what stays on it. */
  begin(start: number, planned = 0) {
    this.next = planned
    this.pieces.push({ planned, start, length: 0 })
  }

  /** A clip follows on the main track; one that had no effect has no length. */
  follow(start: number, wanted: number, length: number) {
    const planned = this.next ?? start + endOfCut(this.planned) - endOfCut(this.film)
    this.pieces.push({ planned, start, length })
    this.next = planned + wanted
  }

  /** Where the pictures end by the plan, also those that are still missing. */
  get end(): number {
    const last = this.pieces.at(-1)
    return last ? last.start + (last.length || (this.next ?? 0) - last.planned) : 0
  }

  filmTime = (planned: number): number => {
    const at = this.pieces.findLastIndex((piece) => piece.planned <= planned + 0.001)
    const piece = this.pieces[at]
    if (!piece) return this.planned === this.film ? planned : whereNow(this.planned, this.film)(planned).time
    const isLast = at === this.pieces.length - 1
    return piece.start + Math.min(planned - piece.planned, isLast ? Number.POSITIVE_INFINITY : piece.length)
  }
}
