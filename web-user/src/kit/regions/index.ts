// The regions that cloud servers run in.

export { cachedListGeos } from './geoList.ts';
export { regionName } from './regionName.ts';
