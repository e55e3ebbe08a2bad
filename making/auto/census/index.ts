export { censusReferenceCast } from './census'
export { addCensusEntities, addMissingEntities, referenceCastText, showAdded } from './entities'
