// Connectors: the pane in which accounts elsewhere are connected.

export { ConnectorsPane } from './ConnectorsPane.tsx';
