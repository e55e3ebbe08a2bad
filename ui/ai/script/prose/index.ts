export * from './ask'
export * from './budget'
export * from './checks'
export { askForFlowFaults } from './flow'
