import type { BrowserContext } from 'playwright';
import { FORECAST } from '../app/core/settings';
import { standInForecast } from '../app/field/fixtures/forecast-service';

const MILD = {
  weather_code: 2,
  temperature_2m_max: 21,
  temperature_2m_min: 12,
  precipitation_probability_max: 10,
  wind_speed_10m_max: 14,
  wind_gusts_10m_max: 22,
};

/** Gives a device's pages the forecast of a mild day. Other days have none. */
export async function forecastMildDay(context: BrowserContext, day: string): Promise<void> {
  const forecast = standInForecast({ [day]: MILD });
  await context.route(`${FORECAST}/**`, async route =>
    route.fulfill({ json: (await forecast.answer(route.request().url()).json()) as object }),
  );
}
