interface Position {
  lat: number;
  lng: number;
  /** Metres. */
  accuracy: number;
}

/** The device's position; empty if it is unavailable or denied. Never throws. */
export function devicePosition({ timeout = 8000, maxAge = 60_000 } = {}): Promise<Position | null> {
  return new Promise(resolve => {
    if (!navigator.geolocation) return resolve(null);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude, accuracy: coords.accuracy }),
      () => resolve(null),
      { timeout, maximumAge: maxAge, enableHighAccuracy: true },
    );
  });
}
