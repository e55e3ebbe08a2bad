import { readFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { attempt } from '@/common/basics'

/** Kept: some networks rename a computer while it runs. */
export const HOST = hostname()

/** Many computers have one name, and copies of a system one number: only both together tell them apart. */
export const MACHINE = attempt(() => readFileSync('/etc/machine-id', 'utf8').trim() || undefined)

/** Tells this computer from others in the names of files. */
export const COMPUTER = [HOST, MACHINE].filter(Boolean).join('.')
