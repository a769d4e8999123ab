export const fetcher: typeof fetch = (address, init) => fetch(address, init);
