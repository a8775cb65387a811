type PerPlatform<Value> = { web?: Value; default?: Value; native?: Value };

/** What the domain layer learns about the device it runs on: a desktop counts as "web". */
export const PlatformStub = {
  os: "web",
  version: 100,
  screen: { width: 1920, height: 1080, scale: 1, fontScale: 1 },

  select<Value>(values: PerPlatform<Value>) {
    return values.web ?? values.default ?? values.native;
  },

  /** A desktop has none of the modules that phones bring along. */
  nativeModule(_name: string) {
    return null;
  },
};
