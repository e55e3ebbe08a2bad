export { asDesktopFs, filesInMemory } from './manifest/testing'
export { createReceiver } from './run/receiver'

/** Two people at court, as a model would write a film about them. */
export const COURT = {
  title: 'Hof',
  entities: [
    { id: 'anna', kind: 'character', name: 'Anna', descriptor: 'a queen' },
    { id: 'bote', kind: 'character', name: 'Bote', descriptor: 'a herald' },
    { id: 'saal', kind: 'environment', name: 'Saal', descriptor: 'a hall' },
  ],
}
