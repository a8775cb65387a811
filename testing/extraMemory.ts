/** By how many bytes the process grows while the task runs. */
export async function extraMemory(task: () => Promise<unknown>) {
  const idle = process.memoryUsage.rss();
  let most = idle;
  const timer = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 20);
  await task();
  clearInterval(timer);
  return most - idle;
}
