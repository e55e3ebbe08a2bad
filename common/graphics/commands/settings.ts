/*
 * Checks composition settings that arrive as unknown values, with one check for each field in a
 * single table. The exported field list and both validators read that table, so a field added
 * there takes part in all of them. `areCompSettingsValid` takes partial input, while `isNewComp`
 * also demands the required fields.
 */
import { isNumber, isRecord } from '@/common/basics'
import { isFilledText, isNumberList } from '../model/checks'

/** Larger frames can't be drawn in one piece. */
export const LARGEST_SIDE = 16_384

const isSide = (value: unknown) =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= LARGEST_SIDE
const isCount = (value: unknown) => Number.isSafeInteger(value) && (value as number) > 0
const isBetween = (value: unknown, min: number, max: number) =>
  isNumber(value) && value >= min && value <= max

type Check = (value: unknown) => boolean

const SETTINGS = {
  width: isSide,
  height: isSide,
  pixelAspect: (value) => isBetween(value, 0.01, 100),
  // Only the quotient is limited: 30000/1001 is about 29.97 and passes, 1/20 is 0.05 and fails.
  // Checking `den` first rules out a division by zero.
  fps: (value) =>
    isRecord(value) &&
    isCount(value.num) &&
    isCount(value.den) &&
    isBetween((value.num as number) / (value.den as number), 0.1, 1000),
  duration: isCount,
  background: isFilledText,
  workArea: (value) =>
    isNumberList(value, 2) && value.every(Number.isSafeInteger) && value[0]! >= 0 && value[1]! > value[0]!,
  motionBlur: (value) =>
    isRecord(value) &&
    typeof value.enabled === 'boolean' &&
    isBetween(value.shutterAngle, 0, 720) &&
    isBetween(value.shutterPhase, -360, 360) &&
    isBetween(value.samples, 2, 64),
} satisfies Record<string, Check>

export const COMP_FIELDS = Object.keys(SETTINGS) as (keyof typeof SETTINGS)[]

const REQUIRED = ['width', 'height', 'fps', 'duration', 'background']

export const INVALID_SETTINGS = 'Ungültige Einstellungen'

type Given = Readonly<Record<string, unknown>>

/**
 * Fields that are undefined pass, so a change may name just some of them. Keys that the table
 * doesn't know are ignored.
 */
export const areCompSettingsValid = (params: Given): boolean =>
  Object.entries<Check>({ ...SETTINGS, name: isFilledText }).every(
    ([field, isValid]) => params[field] === undefined || isValid(params[field]),
  )

export const isNewComp = (params: Given | null | undefined): boolean =>
  isRecord(params) && REQUIRED.every((field) => params[field] !== undefined) && areCompSettingsValid(params)
