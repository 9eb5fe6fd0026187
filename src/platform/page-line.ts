/** The line of a small page of our own to the service: calls with answers, and notices. */
export interface PageLine {
  call<T>(method: string, ...given: unknown[]): Promise<T>;
  on(notice: string, take: (payload: never) => void): void;
}

export function openLine(): PageLine {
  const socket = new WebSocket(`ws://${location.host}/socket${location.search}`);
  const opened = new Promise(resolve => socket.addEventListener('open', resolve));
  const waiting = new Map<number, { resolve(answer: never): void; reject(error: Error): void }>();
  const takers = new Map<string, (payload: never) => void>();
  let count = 0;
  socket.addEventListener('message', ({ data }) => {
    const [number, answer, more] = JSON.parse(data) as [number, never, never];
    if (number === 0) return takers.get(answer)?.(more);
    const call = waiting.get(number);
    waiting.delete(number);
    if (typeof more === 'string') call?.reject(new Error(more));
    else call?.resolve(answer);
  });
  return {
    async call(method, ...given) {
      await opened;
      return new Promise((resolve, reject) => {
        waiting.set(++count, { resolve, reject });
        socket.send(JSON.stringify([count, method, given]));
      });
    },
    on: (notice, take) => void takers.set(notice, take),
  };
}
