/** Stores a draft for good: what goes to `localStorage` is written only later. */
export const KEEP = `new Promise((resolve, reject) => {
  const opening = indexedDB.open('notes');
  opening.onupgradeneeded = () => opening.result.createObjectStore('all').put('kept', 'draft');
  opening.onsuccess = () => resolve(opening.result.close());
  opening.onerror = reject;
})`;

/** Reads it. */
export const KEPT = `new Promise((resolve, reject) => {
  const opening = indexedDB.open('notes');
  opening.onupgradeneeded = () => reject(new Error('Nothing is stored.'));
  opening.onsuccess = () => {
    const reading = opening.result.transaction('all').objectStore('all').get('draft');
    reading.onsuccess = () => resolve(reading.result);
    reading.onerror = reject;
  };
  opening.onerror = reject;
})`;
