export { type CollaborationServer, startCollaborationServer } from './server'
