/** Watches for calls while the app is away. Nothing watches yet, so nothing needs to know. */
export const CallWatchService = {
  async configure(): Promise<void> {},

  async keepTheAppReachable(): Promise<void> {},

  async setForeground(_onScreen: boolean): Promise<void> {},
};
