import { createOffer } from '@/common/store'

/** Answers whether the open project may be left. */
type LeaveCheck = () => Promise<boolean>

const check = createOffer<LeaveCheck>()

/** Has the page ask before another screen takes the project's place; answers how to stop that. */
export const askBeforeLeaving = check.offer

export const mayLeave: LeaveCheck = async () => check.get()?.() ?? true
