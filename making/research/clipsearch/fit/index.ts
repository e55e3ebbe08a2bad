export { judgedFit, strangerTalking } from './judged'
export { hasPrintedText, keepBoxFor, printedBoxes } from './printed'
export * from './usable'
